// Node loads this before the application, which then finds outside services at their stand-ins.

/** The address of a stand-in, by how the addresses of its service begin. */
const standIns = Object.entries(JSON.parse(process.env.STAND_IN_ADDRESSES ?? "{}"));
const reach = globalThis.fetch;

/** @type {typeof fetch} */
globalThis.fetch = (address, request) => {
  const asked = String(address);
  const [beginning = "", standIn = ""] = standIns.find(([start]) => asked.startsWith(start)) ?? [];
  return reach(beginning ? standIn + asked.slice(beginning.length) : address, request);
};
