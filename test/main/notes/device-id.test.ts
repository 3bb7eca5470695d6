/*
 * Checks how a device id depends on its inputs, and how the system's name is read from the output
 * of platform programs. The second test puts fake programs in a temporary folder and makes that
 * the whole search path, so the result doesn't depend on the computer it runs on.
 */
import assert from "node:assert/strict";
import { chmodSync, mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { makeDeviceId, nameSystem } from "../../../app/main/notes/device-id.js";
import { temporaryFolder } from "../../support/temporary-folder.js";
import { installWindowsPrograms } from "../../support/windows-programs.js";

test("a copied profile gets another id on another computer or in another folder", () => {
  const [home, other] = [temporaryFolder(), temporaryFolder()];
  // Each entry after the first changes one input, and an empty system name still has to give an id
  // of its own.
  const ids = [
    makeDeviceId("seed", "system", home),
    makeDeviceId("seed", "other system", home),
    makeDeviceId("seed", "", home),
    makeDeviceId("seed", "system", other),
    makeDeviceId("other seed", "system", home),
  ];
  assert.equal(new Set(ids).size, ids.length);
  for (const id of ids) assert.match(id, /^[0-9a-f]{16}$/);
  // The folder's content changes all the time.
  mkdirSync(path.join(home, "kept"));
  // The same three inputs give the same id, whatever has been added to the folder.
  assert.equal(makeDeviceId("seed", "system", home), ids[0]);
});

test("finds the system's name where each platform has it", async (t) => {
  const folder = temporaryFolder();
  const searchPath = process.env.PATH;
  t.after(() => (process.env.PATH = searchPath));
  process.env.PATH = folder;
  const install = (program: string, output: string) => {
    // The script names Node by its full path, because the search path no longer leads to it.
    // `JSON.stringify` turns the output into a valid string literal.
    const script = `#!${process.execPath}\nprocess.stdout.write(${JSON.stringify(output)})`;
    writeFileSync(path.join(folder, program), script);
    chmodSync(path.join(folder, program), 0o755);
  };
  // Nothing is installed yet, so a missing program gives an empty name and not an error.
  assert.equal(await nameSystem("darwin"), "");

  const uuid = "0B9C6AD6-3C5D-5A0F-9C33-6C6F2A1E7C55";
  install(
    "ioreg",
    `+-o J314sAP  <class IOPlatformExpertDevice, id 0x100000227, registered, matched, active>
    {
      "IOPlatformSerialNumber" = "C02XXXXXXXXX"
      "IOPlatformUUID" = "${uuid}"
      "target-sub-type" = <"J314sAP">
    }
`,
  );
  const row = `    MachineGuid    REG_SZ    ${uuid}`;
  // The row ends in a Windows line break, which must not stick to the name.
  installWindowsPrograms(t, { "reg.exe": `printf '\\r\\nHKEY_LOCAL_MACHINE\\r\\n${row}\\r\\n'` });
  assert.deepEqual([await nameSystem("darwin"), await nameSystem("win32")], [uuid, uuid]);
});
