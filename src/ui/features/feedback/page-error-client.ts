// The page's error-reporting client. It sends errors to the core, which filters them.
import { breadcrumbsIntegration, init } from '@sentry/browser';
import { keepErrorEnvelope, REPORT_OPTIONS } from '#diagnostics/telemetry/report-rules.ts';

const KEEP_INTEGRATIONS = ['EventFilters', 'FunctionToString', 'GlobalHandlers', 'LinkedErrors', 'Dedupe'];

export function startPageErrorClient(): void {
  init({
    ...REPORT_OPTIONS,
    // A placeholder address, without which the library stays off. Nothing is sent to it.
    dsn: 'https://page@page.invalid/0',
    replaysSessionSampleRate: 0,
    replaysOnErrorSampleRate: 0,
    integrations: (defaults) => [
      ...defaults.filter(({ name }) => KEEP_INTEGRATIONS.includes(name)),
      // Clicks and requests aren't recorded, because they could contain titles, captions or video addresses.
      breadcrumbsIntegration({ dom: false, fetch: false, xhr: false, sentry: false, history: true }),
    ],
    beforeBreadcrumb: (crumb) => (crumb.category === 'console' ? null : crumb),
    transport: () => ({
      async send(envelope) {
        for (const [, event] of keepErrorEnvelope(envelope)?.[1] ?? [])
          await qxDesktop!.telemetry.error(event);
        return {};
      },
      flush: async () => true,
    }),
  });
}
