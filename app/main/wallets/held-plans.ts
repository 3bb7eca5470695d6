// Payments that were planned and shown to the user, who has yet to confirm them: exactly what was shown is signed.
import { randomUUID } from "node:crypto";

/** Fees and coins change, so an older plan has to be made again. */
export const PLAN_TTL_MS = 120_000;

/** Keeps only the newest `most` plans. */
export function createHeldPlans<Plan>({ most = Infinity } = {}) {
  const plans = new Map<string, { plan: Plan; heldAt: number }>();
  /** True also when the clock was set back meanwhile. */
  const isExpired = ({ heldAt }: { heldAt: number }) => Math.abs(Date.now() - heldAt) > PLAN_TTL_MS;

  /** Returns null once the plan has expired. */
  function peek(planId: string): Plan | null {
    const held = plans.get(planId);
    return held && !isExpired(held) ? held.plan : null;
  }

  return {
    /** Returns the plan's id. */
    hold(plan: Plan): string {
      for (const [id, held] of plans) if (isExpired(held)) plans.delete(id);
      const planId = randomUUID();
      plans.set(planId, { plan, heldAt: Date.now() });
      const [oldest] = plans.keys();
      if (plans.size > most) plans.delete(oldest!);
      return planId;
    },
    /** Keeps the plan: a payment that is refused can be confirmed again. */
    find(planId: string): Plan {
      const plan = peek(planId);
      if (plan) return plan;
      throw new Error("This send preview has expired — please review the transaction again");
    },
    peek,
    /** Returns whether the plan was still held. */
    delete: (planId: string) => plans.delete(planId),
    clear: () => plans.clear(),
  };
}
