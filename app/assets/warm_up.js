// Runs while the program is on its way: the engine takes 20 ms for its first use of dates in a language, and the
// program's first frame would wait for it.
Intl.DateTimeFormat.supportedLocalesOf('en')
