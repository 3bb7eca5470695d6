import type { Answer, Argument, RequestChannel } from "../contract/channels.js";
import { desktop, type RequestSender } from "../shell/index.js";
import { QuotedError } from "./request-errors.js";

type Handlers = {
  [C in RequestChannel]: (
    argument: Argument<C>,
    sender: RequestSender,
  ) => Answer<C> | Promise<Answer<C>>;
};

/** Registers the one handler of a request channel, held to the channel's types. */
export function handle<C extends RequestChannel>(channel: C, handler: Handlers[C]): void {
  desktop.requests.handle(channel, async (sender, argument) => {
    try {
      return await handler(argument, sender);
    } catch (error) {
      if (!(error instanceof QuotedError)) throw error;
      console.warn(`[${channel}]`, error.message);
      throw new Error(error.ownWords, { cause: error });
    }
  });
}
