import type { Requests } from '#platform/types.ts';
import { REQUEST_LOSSES, type RequestChannel } from './bridge-table.ts';
import type { AskerEvent, Handler, RegisterHandle } from './contract.ts';

/** Channels with long work, during which the computer must not fall asleep. */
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
  /** The consent rule for a channel; undefined when its requests need no consent. */
  gateRuleOf(channel: string): object | undefined;
  /** Asks for consent if needed, and then runs the handler or refuses the request. */
  run(channel: string, handler: AnyHandler, event: AskerEvent, args: unknown[]): unknown;
}

interface RequestFrameOptions {
  requests: Pick<Requests, 'handle'>;
  /** The addresses of the application's own page: its file, and the page server during development. */
  ownPages: readonly string[];
  productName: string;
  consent: ConsentGate;
  keepAwake: { during(reason: KeepAwakeReason, work: () => unknown): unknown };
}

/** The registered handlers with all checks, for core code that calls a channel itself. */
interface TrustedShortsHandlers {
  get<Channel extends RequestChannel>(channel: Channel): Handler<Channel> | undefined;
}

export type RequestFrame = ReturnType<typeof createRequestFrame>;

function pageAddress(url: string): string {
  return URL.canParse(url) ? new URL(url).href.replace(/[?#].*$/, '') : '';
}

/**
 * Handles every request of the page: it checks the sender, asks for consent if needed, keeps the computer awake during
 * long work, and runs the handler.
 */
export function createRequestFrame(options: RequestFrameOptions) {
  const { requests, productName, consent, keepAwake } = options;
  const ownPages = options.ownPages.map(pageAddress).filter((address) => address !== '');
  const handlers = new Map<string, AnyHandler>();

  /** Registers a handler. The channel's consent rule must already exist. */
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
    /** The requests of the page that nobody answers. */
    unanswered: () => [...REQUEST_LOSSES.keys()].filter((channel) => !handlers.has(channel)),
  };
}
