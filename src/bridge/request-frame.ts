import type { Requests } from '#platform/types.ts';
import type { RequestChannel } from './bridge-table.ts';
import type { AskerEvent, Handler, RegisterHandle } from './contract.ts';

/** Work that takes long enough for the machine to fall asleep over it. */
const KEEP_AWAKE_CHANNELS = Object.freeze({
  'qx:shorts:download-youtube-video': 'download',
  'qx:shorts:download-drive-video': 'download',
  'qx:shorts:transcribe:start': 'transcribe',
  'qx:shorts:recommend': 'recommend',
  'qx:shorts:longform:plan': 'recommend',
  'qx:shorts:render-batch': 'render',
  'qx:shorts:render-short': 'render',
} satisfies Partial<Record<RequestChannel, string>>);

type KeepAwakeReason = (typeof KEEP_AWAKE_CHANNELS)[keyof typeof KEEP_AWAKE_CHANNELS];

type AnyHandler = (event: AskerEvent, ...args: unknown[]) => unknown;

export interface ConsentGate {
  /** Whether requests of this channel need a consent at all. */
  gateRuleOf(channel: string): object | undefined;
  /** Settles the consent, then runs the handler or answers for it. */
  run(channel: string, handler: AnyHandler, event: AskerEvent, args: unknown[]): unknown;
}

interface RequestFrameOptions {
  requests: Pick<Requests, 'handle'>;
  /** The addresses of the application's own page: its file and, in a development run, its page server. */
  ownPages: readonly string[];
  productName: string;
  consent: ConsentGate;
  keepAwake: { during(reason: KeepAwakeReason, work: () => unknown): unknown };
}

/** The framed handlers, for core code that runs a channel's work itself. */
interface TrustedShortsHandlers {
  get<Channel extends RequestChannel>(channel: Channel): Handler<Channel> | undefined;
}

export type RequestFrame = ReturnType<typeof createRequestFrame>;

function pageAddress(url: string): string {
  return URL.canParse(url) ? new URL(url).href.replace(/[?#].*$/, '') : '';
}

/**
 * Every request of the page comes through here: the sender is checked, then a consent is asked where one is
 * needed, then the machine is kept awake where the work is long, then the handler runs.
 */
export function createRequestFrame(options: RequestFrameOptions) {
  const { requests, productName, consent, keepAwake } = options;
  const ownPages = options.ownPages.map(pageAddress).filter((address) => address !== '');
  const handlers = new Map<string, AnyHandler>();

  /** A consent rule must exist before its channel is registered. */
  const registerTrustedShortsHandle: RegisterHandle = (channel, handler) => {
    const plain = handler as AnyHandler;
    const reason = (KEEP_AWAKE_CHANNELS as Partial<Record<RequestChannel, KeepAwakeReason>>)[channel];
    const held: AnyHandler = reason
      ? (event, ...args) => keepAwake.during(reason, () => plain(event, ...args))
      : plain;
    const framed: AnyHandler = consent.gateRuleOf(channel)
      ? (event, ...args) => consent.run(channel, held, event, args)
      : held;
    handlers.set(channel, framed);
    requests.handle(channel, (event, ...args) => {
      if (!ownPages.includes(pageAddress(event.frameUrl))) {
        throw new Error(`${productName} IPC is only available from the bundled app UI`);
      }
      return framed(event, ...args);
    });
  };

  return {
    registerTrustedShortsHandle,
    trustedShortsHandlers: handlers as TrustedShortsHandlers,
  };
}
