import type { EventName, EventProps } from '#diagnostics/telemetry/event-table.ts';

/** Counts a product event. The core decides whether it is sent, and nothing waits for it. */
export function capture<Name extends EventName>(name: Name, props: EventProps<Name>): void {
  const tell = async () => globalThis.qxDesktop?.telemetry.event(name, props);
  tell().catch(() => {});
}
