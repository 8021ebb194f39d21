import type { Brand } from '#shared/brand.ts';
import type { Flavor } from '#shared/edition.ts';
import { asRecord } from '#shared/record.ts';
import type { Variables } from '#shared/variables.ts';

/** What the build decided about itself, and where its servers and pages are. Empty addresses are off. */
export interface RuntimeConfig {
  readonly channel: string;
  readonly buildCommit: string | null;
  readonly updateChannel: string;
  readonly releaseChannel: string;
  readonly updateFeedUrl: string;
  /** Ed25519; what the feed offers must be signed with its other half. */
  readonly updatePublicKey: string;
  readonly generatedAt: string | null;
  readonly serverBaseUrl: string;
  readonly supabaseUrl: string;
  readonly supabaseAnonKey: string;
  /** What follows the first label of the result store's hosts. */
  readonly resultStoreSuffix: string;
  readonly privacyUrl: string;
  readonly termsUrl: string;
  readonly gplSourceUrl: string;
}

export interface RuntimeConfigSources {
  /** What the build wrote; anything else than a record counts as nothing. */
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
    // A server is switched off by an empty variable; a page can only be moved.
    serverBaseUrl: env.QX_SERVER_URL ?? env.QX_RECOMMEND_URL ?? textOf('serverBaseUrl', ''),
    supabaseUrl: env.QX_SUPABASE_URL ?? textOf('supabaseUrl', ''),
    supabaseAnonKey: env.QX_SUPABASE_ANON_KEY ?? textOf('supabaseAnonKey', ''),
    resultStoreSuffix: env.QX_RESULT_STORE_SUFFIX ?? textOf('resultStoreSuffix', ''),
    privacyUrl: env.QX_PRIVACY_URL || textOf('privacyUrl', ''),
    termsUrl: env.QX_TERMS_URL || textOf('termsUrl', ''),
    gplSourceUrl: env.QX_GPL_SOURCE_URL || textOf('gplSourceUrl', ''),
  });
}

/** For the build. */
export interface BakedConfig extends RuntimeConfig {
  readonly flavor: Flavor;
}

/**
 * The file that the build leaves beside the core. It is written as text, since the application finds its
 * edition by the exact form of one line, and a compiler would give that line another one.
 */
export function runtimeConfigText({ flavor, ...config }: BakedConfig): string {
  const lines = Object.entries(config).map(([name, value]) => `  ${name}: ${JSON.stringify(value)},\n`);
  return `module.exports = {\n  flavor: '${flavor}',\n${lines.join('')}};\n`;
}
