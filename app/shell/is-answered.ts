import type net from "node:net";

/** Whether somebody listens at the other end. The connection alone is the question, and closed at once. */
export function isAnswered(socket: net.Socket): Promise<boolean> {
  return new Promise((resolve) => {
    socket.once("error", () => resolve(false));
    socket.once("connect", () => {
      socket.destroy();
      resolve(true);
    });
  });
}
