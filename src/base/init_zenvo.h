#ifndef BASE_INIT_ZENVO_H_
#define BASE_INIT_ZENVO_H_

// Loading this unit declares three initialisers: "logging" applies the
// "vmodule" text, "command_line_flags_parsing" and "command_line_flags_parsed"
// catch units that require them by hand. Only a process whose start routine
// parses flags may set the marks behind the last two.
extern bool doing_command_line_flags_parsing;
extern bool after_command_line_flags_parsing;

#endif  // BASE_INIT_ZENVO_H_
