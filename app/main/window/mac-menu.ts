import type { MenuTemplate } from "../../shell/index.js";

export function macMenuTemplate(appName: string): MenuTemplate[] {
  return [
    {
      label: appName || "Zuderud Eviduv",
      items: [
        { role: "about" },
        { separator: true },
        { role: "hide" },
        { role: "hideOthers" },
        { role: "unhide" },
        { separator: true },
        { role: "quit" },
      ],
    },
    {
      label: "Edit",
      items: [
        { role: "undo" },
        { role: "redo" },
        { separator: true },
        { role: "cut" },
        { role: "copy" },
        { role: "paste" },
        { role: "selectAll" },
      ],
    },
    { label: "Window", items: [{ role: "minimize" }, { role: "zoom" }, { role: "close" }] },
  ];
}
