// The launcher of a packaged copy on Linux. It isn't a script, because many file managers open scripts in an editor.
// The command that compiles it defines the names of the installation's files.
#define _GNU_SOURCE
#include <limits.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/wait.h>
#include <unistd.h>

#define ADVICE                                                                \
  "Zuderud Eviduv can't start: its other files aren't beside this one.\n\n"   \
  "Move or copy the whole folder, or create a link to this file instead."

static int fail(void) {
  fprintf(stderr, "%s\n", ADVICE);
  pid_t dialog = fork();
  if (dialog == 0) {
    // A call returns only if the program isn't installed.
    execlp("zenity", "zenity", "--error", "--no-markup", "--text=" ADVICE, (char *)NULL);
    execlp("kdialog", "kdialog", "--error", ADVICE, (char *)NULL);
    execlp("xmessage", "xmessage", "-center", ADVICE, (char *)NULL);
    _exit(1);
  }
  waitpid(dialog, NULL, 0);
  return 1;
}

int main(int count, char **arguments) {
  // The path of this file itself, even if it was started through a link.
  char folder[PATH_MAX] = "";
  if (readlink("/proc/self/exe", folder, sizeof folder - 1) < 0) return fail();
  *strrchr(folder, '/') = '\0';

  char *current, *node, *module, version[NAME_MAX + 1];
  if (asprintf(&current, "%s/" CURRENT_FILE, folder) < 0) return fail();
  FILE *file = fopen(current, "r");
  if (!file || fscanf(file, "%255s", version) != 1) return fail();
  fclose(file);
  if (asprintf(&node, "%s/" VERSIONS "/%s/" NODE_PROGRAM, folder, version) < 0) return fail();
  if (asprintf(&module, "%s/" VERSIONS "/%s/" MAIN_MODULE, folder, version) < 0) return fail();

  char **command = calloc(count + 2, sizeof *command);
  if (!command) return fail();
  command[0] = node;
  command[1] = module;
  for (int index = 1; index < count; index++) command[index + 1] = arguments[index];
  execv(node, command);
  return fail();
}
