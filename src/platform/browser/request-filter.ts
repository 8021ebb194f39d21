import type { CDPSession, Protocol } from 'puppeteer-core';

export interface HostHook {
  scheme: string;
  host: string;
  port?: string;
  headers(url: string, headers: Record<string, string>): Record<string, string>;
  status(url: string, code: number): void;
}

export function findHook(hooks: readonly HostHook[], url: string): HostHook | undefined {
  const { protocol, hostname } = new URL(url);
  return hooks.find(({ scheme, host }) => protocol === `${scheme}:` && hostname === host);
}

interface RequestRules {
  /** Whether the page may load an address. Without this function it may load all. */
  allow?(url: string): boolean;
  /** Whether the window may navigate to an address. Without this function it may go to all. */
  mayNavigate?(url: string): boolean;
  hooks: readonly HostHook[];
}

/** Checks requests of a page before the browser sends them. Only requests that a rule applies to are paused. */
export async function filterRequests(
  session: CDPSession,
  frameId: string,
  rules: RequestRules,
): Promise<void> {
  const patterns: Protocol.Fetch.RequestPattern[] = rules.hooks.flatMap(({ scheme, host, port }) =>
    [`${scheme}://${host}/*`, `${scheme}://${host}:${port ? `${port}/` : ''}*`].flatMap((urlPattern) => [
      { urlPattern, requestStage: 'Request' as const },
      { urlPattern, requestStage: 'Response' as const },
    ]),
  );
  if (rules.allow) patterns.push({ urlPattern: '*' });
  if (rules.mayNavigate) patterns.push({ resourceType: 'Document' });
  if (patterns.length === 0) return;

  session.on('Fetch.requestPaused', (paused) => {
    // Every paused request needs an answer, or it would wait forever. An error means that the page is gone.
    answer(paused).catch(() => {});
  });
  await session.send('Fetch.enable', { patterns });

  async function answer(paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, request, resourceType, responseStatusCode, responseErrorReason } = paused;
    const hook = findHook(rules.hooks, request.url);
    if (responseStatusCode !== undefined || responseErrorReason !== undefined) {
      if (responseStatusCode !== undefined) hook?.status(request.url, responseStatusCode);
      return session.send('Fetch.continueRequest', { requestId });
    }
    const isNavigation = resourceType === 'Document' && paused.frameId === frameId;
    if (
      rules.allow?.(request.url) === false ||
      (isNavigation && rules.mayNavigate?.(request.url) === false)
    ) {
      return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    }
    const headers = hook && Object.entries(hook.headers(request.url, { ...request.headers }));
    return session.send('Fetch.continueRequest', {
      requestId,
      headers: headers?.map(([name, value]) => ({ name, value })),
    });
  }
}
