// Payments that were planned and shown to the user, who has yet to confirm them: exactly what was shown is signed.
import { randomUUID } from "node:crypto";

/** Fees and coins change, so a plan that was left alone is made anew. */
export const PLAN_TTL_MS = 120_000;

/** Holds the newest `most` plans. */
export function createHeldPlans<Plan>({ most = Infinity } = {}) {
  const plans = new Map<string, { plan: Plan; heldAt: number }>();
  /** Also when the clock was set back meanwhile. */
  const isExpired = ({ heldAt }: { heldAt: number }) => Math.abs(Date.now() - heldAt) > PLAN_TTL_MS;

  /** Null once it has expired. */
  function peek(planId: string): Plan | null {
    const held = plans.get(planId);
    return held && !isExpired(held) ? held.plan : null;
  }

  return {
    /** Answers the id by which the plan is found. */
    hold(plan: Plan): string {
      for (const [id, held] of plans) if (isExpired(held)) plans.delete(id);
      const planId = randomUUID();
      plans.set(planId, { plan, heldAt: Date.now() });
      const [oldest] = plans.keys();
      if (plans.size > most) plans.delete(oldest!);
      return planId;
    },
    /** The plan is still held afterwards: a payment that is refused can be confirmed again. */
    find(planId: string): Plan {
      const plan = peek(planId);
      if (plan) return plan;
      throw new Error("This send preview has expired — please review the transaction again");
    },
    peek,
    /** Answers whether it was still held. */
    delete: (planId: string) => plans.delete(planId),
    clear: () => plans.clear(),
  };
}
