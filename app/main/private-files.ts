// Imported before everything else in the main process. The wallet programs, which write the wallet files,
// take the setting over: without it, other accounts of the computer could read them.
process.umask(0o077);
