// The page's error-reporting client. It knows no address: its errors go to the core, through the core's filters.
import { breadcrumbsIntegration, init } from '@sentry/browser';
import { keepErrorEnvelope, REPORT_OPTIONS } from '#diagnostics/telemetry/report-rules.ts';

const KEEP_INTEGRATIONS = ['EventFilters', 'FunctionToString', 'GlobalHandlers', 'LinkedErrors', 'Dedupe'];

export function startPageErrorClient(): void {
  init({
    ...REPORT_OPTIONS,
    // Without one the library stays off. Nothing is ever sent to it.
    dsn: 'https://page@page.invalid/0',
    replaysSessionSampleRate: 0,
    replaysOnErrorSampleRate: 0,
    integrations: (defaults) => [
      ...defaults.filter(({ name }) => KEEP_INTEGRATIONS.includes(name)),
      // A clicked element's name may be a title or a caption, and a request's address that of a video.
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
