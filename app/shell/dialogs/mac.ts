/*
 * Shows the dialogs by running one constant script with `osascript`, which calls the command named
 * in its first argument. Titles and texts travel as JSON, so they never become part of the script.
 * `JSON.stringify` leaves out undefined values, so an unset title or filter adds no option.
 */
import { existsSync } from "node:fs";
import path from "node:path";
import { runProgram } from "../run-program.js";
import type { DialogTool } from "./dialog-tool.js";

/**
 * `text` is split off because the alert takes it as its direct argument, apart from the options.
 * `flat` lets one path and a list of paths be printed alike, one per line.
 */
const SCRIPT = `function run([command, parameters, location]) {
  const application = Application.currentApplication();
  application.includeStandardAdditions = true;
  application.activate();
  const { text, ...options } = JSON.parse(parameters);
  if (text) return void application[command](text, options);
  if (location) options.defaultLocation = Path(location);
  return [application[command](options)].flat().join("\\n");
}`;

export const macDialogs: DialogTool = {
  chooseFiles({ kind, title, defaultPath = "", filters, multiple }) {
    const withPrompt = title;
    if (kind === "folder") return runScript("chooseFolder", { withPrompt }, defaultPath);
    if (kind === "save") {
      const { dir, base } = path.parse(defaultPath);
      return runScript("chooseFileName", { withPrompt, defaultName: base }, dir);
    }
    // The user can't choose between filters, so a filter for all files means that there is none.
    const extensions = filters?.flatMap(({ extensions }) => extensions);
    // Filters for ["png", "jpg"] and ["*"] give undefined here, so the dialog offers all files.
    const ofType = extensions?.includes("*") ? undefined : extensions;
    const options = { withPrompt, ofType, multipleSelectionsAllowed: multiple };
    return runScript("chooseFile", options, defaultPath);
  },
  // Every failure has the same exit code.
  isCancelled: ({ errorOutput }) => errorOutput.includes("(-128)"),
  // The title becomes the alert's `text`, and the details its `message`.
  showError: (text, message) => runScript("displayAlert", { text, message, as: "critical" }),
};

function runScript(command: string, parameters: object, folder = "") {
  // The dialog doesn't open if the folder doesn't exist.
  const location = existsSync(folder) ? folder : "";
  const args = [command, JSON.stringify(parameters), location];
  return runProgram("osascript", ["-l", "JavaScript", "-e", SCRIPT, ...args]);
}
