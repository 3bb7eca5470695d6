/*
 * Shows the dialogs with Windows Forms, through constant PowerShell scripts. The options travel as
 * JSON in an environment variable, which `START` parses before the rest of a script uses it. For
 * file dialogs, `properties` is copied onto an object of the class in `type`, so its keys must be
 * property names of that class. The exit code tells a cancel from a failure.
 */
import path from "node:path";
import type { FileFilter } from "../desktop.js";
import { runProgram } from "../run-program.js";
import { windowsProgram } from "../windows-program.js";
import type { DialogTool } from "./dialog-tool.js";

/** The dialog's owner is an invisible window that keeps it in front of the application's windows. */
const START = `Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = [Text.Encoding]::UTF8
$options = $env:DIALOG_OPTIONS | ConvertFrom-Json
$owner = New-Object System.Windows.Forms.Form -Property @{
  TopMost = $true; ShowInTaskbar = $false; Opacity = 0; Width = 0; Height = 0
}
$owner.Show()
$owner.Activate()`;

/** PowerShell itself returns 1 when it fails. */
const CANCELLED = 2;

/** Writes to the console directly, because PowerShell's own output would wrap long paths at the console's width. */
const CHOOSE_FILES = `${START}
$dialog = New-Object "System.Windows.Forms.$($options.type)"
foreach ($property in $options.properties.PSObject.Properties) {
  $dialog.($property.Name) = $property.Value
}
$answer = $dialog.ShowDialog($owner)
if ($answer -eq 'Cancel') { exit ${CANCELLED} }
if ($answer -ne 'OK') { exit 1 }
$paths = if ($dialog.SelectedPath) { $dialog.SelectedPath } else { $dialog.FileNames }
foreach ($path in $paths) { [Console]::WriteLine($path) }`;

/**
 * `[void]` discards the name of the pressed button, which PowerShell would otherwise print.
 */
const SHOW_ERROR = `${START}
[void][System.Windows.Forms.MessageBox]::Show($owner, $options.text, $options.title, 'OK', 'Error')`;

/**
 * Images with "png" and "jpg" become "Images|*.png;*.jpg". Several filters are joined with "|"
 * too, so names and patterns must alternate.
 */
const toFilter = ({ name, extensions }: FileFilter) =>
  `${name}|${extensions.map((extension) => `*.${extension}`).join(";")}`;

export const windowsDialogs: DialogTool = {
  chooseFiles({ kind, title, defaultPath = "", filters = [], multiple = false }) {
    if (kind === "folder") {
      const properties = { Description: title, SelectedPath: defaultPath };
      return runScript(CHOOSE_FILES, { type: "FolderBrowserDialog", properties });
    }
    // Only saving uses these parts: "C:\data\a.txt" gives the folder "C:\data" and the suggested
    // name "a.txt". For opening, the whole default path is the starting folder.
    const { dir, base } = path.parse(defaultPath);
    const properties = {
      Title: title,
      Filter: filters.map(toFilter).join("|"),
      InitialDirectory: kind === "save" ? dir : defaultPath,
      ...(kind === "save" ? { FileName: base } : { Multiselect: multiple }),
    };
    const type = kind === "save" ? "SaveFileDialog" : "OpenFileDialog";
    return runScript(CHOOSE_FILES, { type, properties });
  },
  isCancelled: ({ code }) => code === CANCELLED,
  showError: (title, text) => runScript(SHOW_ERROR, { title, text }),
};

/**
 * Windows Forms dialogs need the single-threaded apartment that `-STA` provides. `-NoProfile`
 * keeps the user's profile script from running, whose output would be read as paths.
 */
function runScript(script: string, options: object) {
  const args = ["-NoProfile", "-STA", "-Command", script];
  const env = { DIALOG_OPTIONS: JSON.stringify(options) };
  return runProgram(windowsProgram("powershell.exe"), args, env);
}
