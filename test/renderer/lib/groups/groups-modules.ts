// The dialog and the module that connects it to its page, as one bundle.
export { openGroupsDialog } from "../../../../app/renderer/lib/groups/groups-dialog.js";
export { initGroupsUiHost } from "../../../../app/renderer/lib/groups/groups-host.js";
