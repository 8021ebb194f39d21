// Starts the packaged application on Linux. File managers open a script in an editor, so the launcher is a program.
// It finds its folder by itself, wherever that was moved and whatever link leads here.
#include <limits.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#define PLACE_MAX (PATH_MAX + 64)

// Whoever starts it by a double-click has no terminal. Only a program that is missing lets the next one have its turn.
static void tell(const char *name, const char *text) {
  // They refuse Korean arguments in a locale without UTF-8.
  setenv("LC_ALL", "C.UTF-8", 1);
  execlp("zenity", "zenity", "--error", "--no-markup", "--width=440", "--title", name, "--text", text, NULL);
  execlp("kdialog", "kdialog", "--title", name, "--error", text, NULL);
  execlp("gdbus", "gdbus", "call", "--session", "--dest", "org.freedesktop.Notifications", "--object-path",
         "/org/freedesktop/Notifications", "--method", "org.freedesktop.Notifications.Notify", name, "0", "", name,
         text, "[]", "{}", "0", NULL);
}

int main(int argc, char **argv) {
  char root[PATH_MAX], resources[PLACE_MAX], retired[PLACE_MAX], node[PLACE_MAX], core[PLACE_MAX];
  ssize_t length = readlink("/proc/self/exe", root, sizeof root - 1);
  char **command = calloc(argc + 2, sizeof *command);
  if (length < 0 || !command) return 1;
  root[length] = '\0';
  char *name = strrchr(root, '/');
  *name++ = '\0';

  snprintf(resources, sizeof resources, "%s/resources", root);
  snprintf(retired, sizeof retired, "%s/resources.old", root);
  snprintf(node, sizeof node, "%s/resources/node", root);
  snprintf(core, sizeof core, "%s/resources/app/core/main.mjs", root);
  // An update was cut off between its two moves.
  if (access(resources, F_OK) != 0) rename(retired, resources);

  unsetenv("NODE_OPTIONS");
  command[0] = node;
  command[1] = core;
  for (int i = 1; i < argc; i++) command[i + 1] = argv[i];
  execv(node, command);
  perror(node);
  tell(name, "앱의 파일이 모자라서 켜지 못했어요. 압축을 다시 풀고, 폴더를 통째로 옮겨 주세요.");
  return 1;
}
