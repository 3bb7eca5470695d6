// Creates the folder that macOS shows as a single application, with the installation inside.
import { mkdir, readFile, writeFile } from "node:fs/promises";
import path from "node:path";

/** The path inside that folder where the installation is. */
export const MAC_RESOURCES = "Contents/Resources";

/** Without this, macOS takes the launcher script for an Intel program and asks to install Rosetta. */
const ARCHITECTURE = process.arch === "arm64" ? "arm64" : "x86_64";

/**
 * Lets an update add to a signed application, which macOS allows only to programs of the team that signed it. Names
 * the application and its Node, which must be signed by the same team: Node's own makers sign everybody's Node.
 * @param {string} name
 */
function allowUpdates(name) {
  const team = process.env.ZUDERUD_EVIDUV_APPLE_TEAM;
  if (!team) return "";
  const programs = [name, "node"].map((program) => `<string>${program}</string>`).join("");
  const processes = `<dict><key>${team}</key><array>${programs}</array></dict>`;
  return `
  <key>NSUpdateSecurityPolicy</key><dict><key>AllowProcesses</key>${processes}</dict>`;
}

/**
 * Leaves out the version, because an update only adds to the installation and doesn't change this file.
 * @param {{ name: string, productName: string, launcher: string }} options
 */
const describe = ({ name, productName, launcher }) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>CFBundlePackageType</key><string>APPL</string>
  <key>CFBundleIdentifier</key><string>${name}</string>
  <key>CFBundleName</key><string>${productName}</string>
  <key>CFBundleExecutable</key><string>${launcher}</string>
  <key>CFBundleIconFile</key><string>icon.icns</string>
  <key>LSArchitecturePriority</key><array><string>${ARCHITECTURE}</string></array>
  <key>NSCameraUsageDescription</key><string>To scan addresses from QR codes.</string>
  <key>NSLocalNetworkUsageDescription</key><string>To reach your own nodes at home.</string>${allowUpdates(name)}
</dict>
</plist>
`;

/**
 * Wraps a picture of 512 by 512 pixels in the icon format of macOS.
 * @param {Buffer} png
 */
function makeIcon(png) {
  const lengthAfter = (/** @type {number} */ headerBytes) => {
    const length = Buffer.alloc(4);
    length.writeUInt32BE(headerBytes + png.length);
    return length;
  };
  return Buffer.concat([
    Buffer.from("icns"),
    lengthAfter(16),
    Buffer.from("ic09"),
    lengthAfter(8),
    png,
  ]);
}

/**
 * Turns a folder that contains the installation into an application that starts it.
 * @param {string} folder
 * @param {{
 *   name: string, productName: string, iconFile: string, launcher: { name: string, content: string | Buffer },
 * }} options
 */
export async function completeMacApplication(folder, { iconFile, launcher, ...about }) {
  const programs = path.join(folder, "Contents/MacOS");
  await mkdir(programs, { recursive: true });
  await writeFile(path.join(programs, launcher.name), launcher.content, { mode: 0o755 });
  const description = describe({ ...about, launcher: launcher.name });
  await writeFile(path.join(folder, "Contents/Info.plist"), description);
  const icon = makeIcon(await readFile(iconFile));
  await writeFile(path.join(folder, MAC_RESOURCES, "icon.icns"), icon);
}
