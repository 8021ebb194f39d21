import type { EventName, EventProps } from '#diagnostics/telemetry/event-table.ts';

/** Reports a product event to the core, which decides whether to send it. Callers don't wait. */
export function capture<Name extends EventName>(name: Name, props: EventProps<Name>): void {
  const tell = async () => globalThis.qxDesktop?.telemetry.event(name, props);
  tell().catch(() => {});
}
