// Every environment variable of this application. docs/variables.md is generated from this list; after a change update
// it with `npx vitest run src/shared/variables -u`.

export const VARIABLES = {
  /** These variables work in a package and in a checkout. */
  anywhere: {
    QX_DESKTOP_BROWSER:
      'The program of the browser that shows the windows, in place of the one that is found.',
    QX_DESKTOP_USER_DATA_DIR:
      'Starts an isolated run: all its data lies in this folder, and the user’s own is left alone.',
    QX_DESKTOP_VIDEOS_DIR: 'Takes the place of the user’s folder for videos.',
    QX_DESKTOP_SMOKE_OUTPUT_DIR: 'Answers every save and folder dialog with this folder.',
    QX_DESKTOP_RENDER_PAYLOAD: 'A JSON file with a `RenderPayload`: makes its film without a window.',
    QX_DESKTOP_EXPORT_THUMBNAIL: 'The same for the thumbnail.',
    QX_DESKTOP_STAGE_CAPTIONS: 'The same for the subtitle document that the stage draws.',
    QX_DESKTOP_RENDER_OUT: 'The file that a run without a window writes.',
    QX_SERVER_URL: 'The own server. Empty: none.',
    QX_RECOMMEND_URL: 'An older name of `QX_SERVER_URL`, read where that is absent.',
    QX_SUPABASE_URL: 'The sign-in service. Empty: none.',
    QX_SUPABASE_ANON_KEY: 'Its public key.',
    QX_RESULT_STORE_SUFFIX: 'What the names of the hosts end with that hold AI results.',
    QX_PRIVACY_URL: 'The page about privacy.',
    QX_TERMS_URL: 'The page with the terms of use.',
    QX_GPL_SOURCE_URL: 'The page that offers the source code of GPL programs.',
    QX_TRANSCRIBE_PROVIDER: '`whisper` or `local`: speech is never heard by the server.',
    QX_WHISPER_MODEL_DIR: 'The folder of the speech models.',
    QX_PRECISION_TOTAL_MEMORY_BYTES: 'The memory that the aligner of word times believes to have.',
    QX_CAPCUT_DRAFTS_DIR: 'Takes the place of the folder in which CapCut keeps its drafts.',
    QX_BGM_ARCHIVE_HOST: 'The host from which remote music is fetched.',
    QX_SCRATCH_LINK_WINDOW: '`0`: web pages are read without a hidden window.',
    QX_SCRATCH_LINK_PLAIN_UA: '`0`: the hidden window for web pages says that it is headless.',
    QX_SHORTS_FORCE_AUDIO_FALLBACK:
      '`1`: takes the sound of a video piece by piece, as when one pass has failed.',
    QX_REHEARSAL_NO_OPEN: '`1`, in an isolated run: links are written into a file instead of opened.',
    QX_POSTHOG_HOST: 'In an isolated run, the address on this computer that gets usage events.',
    QX_TELEMETRY_SELFTEST: '`1`, in an isolated run: sends a test error to a service on this computer.',
  },
  /** These variables work only in a checkout. A package ignores them. */
  checkout: {
    QX_FLAVOR: '`church` builds and starts the church edition.',
    QX_UI_DEV_SERVER_URL: 'Loads the page from this development server. `npm run dev` sets it.',
    QX_DESKTOP_HEADLESS: '`1`, in an isolated run: the window needs no display.',
    QX_DESKTOP_DEBUG_PORT: '`1`, in an isolated run: scripts can steer the window’s browser over a port.',
    QX_DESKTOP_RENDER_PREVIEW: '`1`: a film without a window is made in the quality of a quick preview.',
    QX_BIN_DIR: 'The folder to look in first for ffmpeg, ffprobe and whisper-cli.',
    QX_YTDLP_BIN: 'The yt-dlp to use. No newer one is fetched.',
    QX_FACE_MODEL: 'The file of the face model; "off" finds no faces.',
    QX_DEV_MODELS: 'A JSON file that names stand-ins for models by the id of their manifest.',
    QX_DEV_ACCESS_TOKEN: 'Signs in with this token, if the own server is on this computer.',
    QX_RESULT_STORE_URL: 'Takes the place of the hosts that hold AI results.',
    QX_DEV_ASSET_HOST: 'Takes the place of the hosts of emoji, thumbnails and other small files.',
    QX_DEV_STOCK_FILES: '`1`, with `QX_DEV_ACCESS_TOKEN`: stock media come from the own server.',
    QX_DEV_LINK_SITE: 'The port on this computer whose server stands for the web when a page is read.',
    QX_DEV_EBOOK_PDF_DIR: 'E-books are saved into this folder without a question.',
    QX_DEV_EBOOK_PDF_FAIL: '`1`: saving an e-book fails.',
    QX_SMOKE_TOOL_PICK:
      'With `QX_DESKTOP_SMOKE_OUTPUT_DIR`, the video that the screen 도구 gets when it asks for one.',
    QX_AUDIO_LEVELS_DELAY_MS: 'Delays the answer with the loudness of a video.',
    QX_TEST_WATCH_EVERY_MS: 'How often watched channels are looked at.',
    QX_TEST_FEED_BASE: 'Takes the place of the site whose feeds tell of new videos.',
  },
  /** These variables are read by the build, never by the application. */
  build: {
    QX_BUILD_SERVER_URL: 'The own server.',
    QX_BUILD_SUPABASE_URL: 'The sign-in service.',
    QX_BUILD_SUPABASE_ANON_KEY: 'Its public key.',
    QX_BUILD_RESULT_STORE_SUFFIX: 'What the names of the hosts end with that hold AI results.',
    QX_BUILD_SENTRY_DSN: 'Where error reports go.',
    QX_BUILD_POSTHOG_KEY: 'The key for usage events.',
    QX_BUILD_POSTHOG_HOST: 'Where usage events go.',
    QX_BUILD_UPDATE_FEED_URL: 'Where updates are looked for.',
    QX_BUILD_UPDATE_PUBLIC_KEY: 'The key that updates must be signed with. Without it none are looked for.',
    QX_BUILD_RELEASE_CHANNEL: '`stable` or `beta`.',
    QX_BUILD_CHANNEL: '`dev` marks a build of the development branch in the window’s title.',
    QX_BUILD_VERSION: 'The version, in place of that in package.json.',
  },
  tests: {
    QX_PICTURES: 'A folder in which walks leave pictures of their steps.',
    QX_WINDOW: 'The size of the window in some walks, such as `1280x680`.',
    QX_PATIENCE: 'How many seconds walks wait for what must come (90). Fewer while one writes a test.',
    QX_CHURCH: '`1`: the walk that presses everything runs through the church edition.',
    QX_LONG_WALK: '`1`: also runs the walks that take many minutes.',
    QX_KILLS: 'How often the tests of killed programs kill one.',
    QX_FACE_FIXTURES: 'The folder with pictures of real faces.',
    QX_TEST_VIDEO_SITE: 'Tells yt-dlp where the stand-in for a video site listens.',
  },
} as const;

/** The variables that the application may read. A name that isn't listed doesn't compile. */
export type Variables = {
  /**
   * The union takes in only the groups `anywhere` and `checkout`, so reading a name from `build`
   * or `tests`, such as `QX_BUILD_VERSION` or `QX_PICTURES`, doesn't compile, although `VARIABLES`
   * lists it. Moving an entry between the first two groups leaves this type as it is and changes
   * only what `readVariables` returns in a package. Each property is optional, because a variable
   * may be unset in any run and a checkout variable is left out of a package. The type doesn't
   * tell these two cases apart. Values stay raw strings, so a switch set to `0` is still truthy
   * and must be compared as text.
   */
  readonly [Name in keyof typeof VARIABLES.anywhere | keyof typeof VARIABLES.checkout]?: string;
};

/** Reads the environment for the core. In a package, variables that work only in a checkout are absent. */
export function readVariables(
  env: Readonly<Record<string, string | undefined>>,
  isPackaged: boolean,
): Variables {
  // The names come from the list and not from `env`, so whatever else the environment holds, such
  // as `PATH`, never gets into the result. In a package `!isPackaged && VARIABLES.checkout` is
  // `false`, and spreading `false` into an object adds nothing, which leaves the names of
  // `anywhere` alone. In a checkout both groups are merged. With `QX_SERVER_URL` and
  // `QX_DEV_MODELS` set, a package therefore gets the first and a checkout gets both. The groups
  // `build` and `tests` must stay out of this merge, as `Variables` has no property for their
  // names.
  const names = Object.keys({ ...VARIABLES.anywhere, ...(!isPackaged && VARIABLES.checkout) });
  // Every chosen name becomes a key, even when `env` has no value for it; the value is then
  // undefined. Code that asks with `in` or counts the keys would thus take unset variables for set
  // ones, so test the value instead. An empty string is passed on as it is and stays distinct from
  // undefined: `??` keeps it, while `||` replaces it. Nothing is trimmed, parsed or checked here.
  // The result is a new object filled at the time of the call, so a later change to `env` doesn't
  // show in it.
  return Object.fromEntries(names.map((name) => [name, env[name]]));
}
