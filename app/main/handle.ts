import type { Answer, Argument, RequestChannel } from "../contract/channels.js";
import { desktop, type RequestSender } from "../shell/index.js";

type Handlers = {
  [C in RequestChannel]: (
    argument: Argument<C>,
    sender: RequestSender,
  ) => Answer<C> | Promise<Answer<C>>;
};

/** Registers the one handler of a request channel, held to the channel's types. */
export function handle<C extends RequestChannel>(channel: C, handler: Handlers[C]): void {
  desktop.requests.handle(channel, (sender, argument) => handler(argument, sender));
}
