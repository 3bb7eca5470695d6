// Imported before everything else in the main process. The wallet programs, which write the wallet files,
// inherit this setting: without it, other accounts on the computer could read those files.
process.umask(0o077);
