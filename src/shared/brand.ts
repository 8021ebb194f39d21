import { FLAVORS, type Flavor } from './edition.ts';

/** The names of an edition, as its file `brand-name.json` gives them. */
export interface BrandNames {
  readonly productName: string;
  readonly displayName?: string;
  readonly shortName?: string;
  readonly poweredBy?: string;
  readonly appId: string;
  readonly userDataName: string;
  readonly legacyUserDataNames: readonly string[];
  readonly packageName?: string;
  readonly tempDirName?: string;
  readonly protocolScheme?: string;
}

export interface Brand {
  readonly flavor: Flavor;
  /** The name in texts and file tags, and of the default save folder. */
  readonly productName: string;
  /** The name of the installed application. */
  readonly displayName: string;
  /** The title of the main window. */
  readonly shortName: string;
  /** A small subtitle under the display name. */
  readonly poweredBy: string | null;
  /** Identifies the edition to Windows and in its installer. */
  readonly appId: string;
  readonly userDataName: string;
  /** Folders that earlier versions kept the user's data in: first the package's name, then display names. */
  readonly legacyUserDataNames: readonly string[];
  readonly packageName: string;
  /** The folder inside the system's temporary folder that holds all temporary work. */
  readonly tempDirName: string;
  /** The scheme of links that open the application, as in `scheme://`. */
  readonly protocolScheme: string | null;
  readonly userAgent: string;
  readonly updateFeedUrl: string;
  readonly serverBaseUrl: string;
  readonly supabaseUrl: string;
  readonly privacyUrl: string;
  readonly termsUrl: string;
  readonly dataDeletionUrl: string;
}

/** The maker has no website yet. This address never resolves. */
const SITE = 'https://tessaline.invalid';
const FILE_STORE = 'https://files.tessaline.invalid';

/**
 * The church edition's updates lie in a folder of their own, so that publishing one edition never changes the other.
 */
const UPDATE_FEEDS: Readonly<Record<Flavor, string>> = {
  pomka: `${FILE_STORE}/tessaline/desktop/production/updates`,
  church: `${FILE_STORE}/tessaline/church/desktop/production/updates`,
};

export const GPL_SOURCE_URL = `${FILE_STORE}/tessaline/desktop/licenses/README-win32.md`;
export const DOWNLOAD_PAGE_URL = `${SITE}/download`;
export const SUPPORT_URL = `${SITE}/support`;

export function brandFor(flavor: Flavor, names: BrandNames): Brand {
  if (!FLAVORS.includes(flavor)) throw new Error(`Unsupported desktop flavor: ${flavor}`);
  const { productName, appId, userDataName, legacyUserDataNames } = names;
  if (!productName || !appId || !userDataName || !Array.isArray(legacyUserDataNames)) {
    throw new Error(`the name file of the edition "${flavor}" lacks a name`);
  }
  return Object.freeze({
    flavor,
    productName,
    displayName: names.displayName ?? productName,
    shortName: names.shortName ?? productName,
    poweredBy: names.poweredBy ?? null,
    appId,
    userDataName,
    legacyUserDataNames: Object.freeze([...legacyUserDataNames]),
    packageName: names.packageName ?? 'tessaline-desktop',
    tempDirName: names.tempDirName ?? 'tessaline',
    protocolScheme: names.protocolScheme ?? null,
    userAgent: 'tessaline-desktop',
    updateFeedUrl: UPDATE_FEEDS[flavor],
    // No server is running yet. An empty address switches off everything that needs one.
    serverBaseUrl: '',
    supabaseUrl: '',
    privacyUrl: `${SITE}/privacy`,
    termsUrl: `${SITE}/terms`,
    dataDeletionUrl: `${SITE}/data-deletion`,
  });
}

/**
 * The name of an edition's own folder inside the system's temporary folder. Editions must not share one, or each would
 * delete files that the other still uses.
 */
export function tempDirNameOf(
  { flavor, tempDirName }: Pick<Brand, 'flavor' | 'tempDirName'>,
  base: string,
): string {
  if (typeof base !== 'string' || !/^qx-[a-z0-9]+(-[a-z0-9]+)*$/.test(base)) {
    throw new Error(`Unsupported temp dir name: ${base}`);
  }
  return flavor === 'pomka' ? base : `${tempDirName}-${base}`;
}
