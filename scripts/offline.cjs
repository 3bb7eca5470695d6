// Keeps every Node.js process of a test run from connecting to other computers, because the build settings may hold
// the addresses of real servers.
const net = require("node:net");

const THIS_COMPUTER = /^(localhost|::1|(::ffff:)?127\.[\d.]+)$/;
const { connect } = net.Socket.prototype;

/**
 * Fails for other hosts as if there were no internet.
 * @this {net.Socket}
 * @param {any[]} args
 */
net.Socket.prototype.connect = function (...args) {
  // Node.js' own modules pass the options and the callback as one array.
  const [options, second] = Array.isArray(args[0]) ? args[0] : args;
  const host = typeof options === "object" ? options.host : second;
  if (typeof host !== "string" || THIS_COMPUTER.test(host)) {
    return Reflect.apply(connect, this, args);
  }
  const error = Object.assign(new Error(`getaddrinfo ENOTFOUND ${host}`), { code: "ENOTFOUND" });
  /** @type {net.LookupFunction} */
  const lookup = (_name, _options, found) => found(error, "");
  // The host itself may be an IP address, which Node.js wouldn't look up.
  return Reflect.apply(connect, this, [{ port: 1, host: "offline.invalid", lookup }]);
};
