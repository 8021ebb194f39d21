import type { Brand } from '#shared/brand.ts';
import type { Flavor } from '#shared/edition.ts';
import { asRecord } from '#shared/record.ts';
import type { Variables } from '#shared/variables.ts';

/** Settings from the build, with the addresses of its servers and pages. An empty address switches a server off. */
export interface RuntimeConfig {
  readonly channel: string;
  readonly buildCommit: string | null;
  readonly updateChannel: string;
  readonly releaseChannel: string;
  readonly updateFeedUrl: string;
  /** Ed25519 key. Updates from the feed must be signed with the matching private key. */
  readonly updatePublicKey: string;
  readonly generatedAt: string | null;
  readonly serverBaseUrl: string;
  readonly supabaseUrl: string;
  readonly supabaseAnonKey: string;
  /** The part of the result store's host names after their first label. */
  readonly resultStoreSuffix: string;
  readonly privacyUrl: string;
  readonly termsUrl: string;
  readonly gplSourceUrl: string;
}

export interface RuntimeConfigSources {
  /** Configuration written by the build. Anything but an object is ignored. */
  baked: unknown;
  brand: Pick<Brand, 'updateFeedUrl'>;
  env: Variables;
}

export function loadRuntimeConfig({ baked, brand, env }: RuntimeConfigSources): RuntimeConfig {
  const built = asRecord(baked) ?? {};
  const textOf = (name: keyof RuntimeConfig, otherwise: string) => {
    const value = built[name];
    return typeof value === 'string' ? value : otherwise;
  };
  return Object.freeze({
    channel: textOf('channel', 'production'),
    buildCommit: textOf('buildCommit', '') || null,
    updateChannel: textOf('updateChannel', 'production'),
    releaseChannel: textOf('releaseChannel', 'stable'),
    updateFeedUrl: textOf('updateFeedUrl', brand.updateFeedUrl),
    updatePublicKey: textOf('updatePublicKey', ''),
    generatedAt: textOf('generatedAt', '') || null,
    // An empty variable switches a server off. A page's address can only be changed.
    serverBaseUrl: env.QX_SERVER_URL ?? env.QX_RECOMMEND_URL ?? textOf('serverBaseUrl', ''),
    supabaseUrl: env.QX_SUPABASE_URL ?? textOf('supabaseUrl', ''),
    supabaseAnonKey: env.QX_SUPABASE_ANON_KEY ?? textOf('supabaseAnonKey', ''),
    resultStoreSuffix: env.QX_RESULT_STORE_SUFFIX ?? textOf('resultStoreSuffix', ''),
    privacyUrl: env.QX_PRIVACY_URL || textOf('privacyUrl', ''),
    termsUrl: env.QX_TERMS_URL || textOf('termsUrl', ''),
    gplSourceUrl: env.QX_GPL_SOURCE_URL || textOf('gplSourceUrl', ''),
  });
}

/** The configuration as the build writes it. */
export interface BakedConfig extends RuntimeConfig {
  readonly flavor: Flavor;
}

/**
 * Returns the text of the configuration file beside the core. It is built by hand, because the application finds its
 * edition by the exact form of one line, which a compiler could change.
 */
export function runtimeConfigText({ flavor, ...config }: BakedConfig): string {
  const lines = Object.entries(config).map(([name, value]) => `  ${name}: ${JSON.stringify(value)},\n`);
  return `module.exports = {\n  flavor: '${flavor}',\n${lines.join('')}};\n`;
}
