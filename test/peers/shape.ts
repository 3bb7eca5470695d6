/** The fields of a value and the types of what they hold; a list stands for its first element. */
export function shapeOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.slice(0, 1).map(shapeOf);
  if (typeof value !== "object" || !value) return typeof value;
  const members = Object.entries(value).map(([name, member]) => [name, shapeOf(member)] as const);
  return Object.fromEntries(members);
}

export interface RecordedCall {
  method: string;
  path: string;
  body: string | null;
  status: number;
  type: string;
  reply: string;
}

/** The part of a reply that must match the recorded one: all of a refusal, otherwise only the shape. */
export function telling({ status, type, text }: { status: number; type?: string; text: string }) {
  const reply = (text ? JSON.parse(text) : {}) as { error?: unknown };
  return { status, type, reply: reply.error ? reply : shapeOf(reply) };
}
