/**
 * The table of all requests and pushes between page and core. The page's object `qxDesktop` is built from it, and the
 * core registers its handlers for the same channels. `contract.ts` declares what the channels carry.
 * The second field of a request says how the method's parameters are sent, the third one what the user would lose if he
 * closed or reloaded the page while it runs. The second field of a push says who receives it.
 */
import type { QuitLoss } from '#shell/stores/quit-losses.ts';

/** How a method's parameters are sent. With a list, they become one record with these field names. */
export type Sends =
  | 'nothing'
  | 'payload'
  | 'payload or null'
  /** Both parameters are sent as separate arguments. */
  | 'both'
  | 'empty record'
  /** A record with the payload's `id` if that is a text, or else an empty record. */
  | 'text id'
  | readonly string[];

/** Who receives a push. `asker` is the page whose request is running. */
type PushTarget = 'asker' | 'main window' | 'all windows';

/**
 * `loss` is null for a request that only reads, takes less than a second, is repeated by itself, or whose result is kept
 * for the page.
 */
export type RequestRow = readonly [channel: string, sends: Sends, loss: QuitLoss | null];
export type PushRow = readonly [channel: string, target: PushTarget];

export interface BridgeTree {
  readonly [member: string]: RequestRow | PushRow | BridgeTree;
}

export const BRIDGE = {
  church: {
    sermonRange: ['church:sermon-range', 'payload', null],
    profile: ['church:profile', 'nothing', null],
    sermons: ['church:sermons', 'payload', null],
    assets: ['church:assets', 'nothing', null],
    templateSample: ['church:template-sample', 'nothing', null],
    pendingSermon: ['church:pending-sermon', 'nothing', null],
    worshipFiles: ['church:worship-files', 'payload', null],
    worshipLyricSync: ['church:worship-lyric-sync', 'payload', 'late'],
    intakeCancel: ['church:intake-cancel', 'nothing', null],
    textSize: ['church:text-size', 'payload', null],
    shareCopy: ['church:share-copy', 'payload', 'file'],
    onIntakeProgress: ['church:intake-progress', 'asker'],
    libraryList: ['church:library-list', 'nothing', null],
    libraryPreview: ['church:library-preview', 'payload', null],
    libraryGet: ['church:library-get', 'payload', 'download'],
    libraryCancel: ['church:library-cancel', 'nothing', null],
    libraryReveal: ['church:library-reveal', 'payload', null],
    libraryUpload: ['church:library-upload', 'payload', 'upload'],
    libraryShow: ['church:library-show', 'payload', null],
    onLibraryProgress: ['church:library-progress', 'asker'],
    thumbPhoto: ['church:thumb-photo', 'payload', null],
    thumbRead: ['church:thumb-read', 'payload', null],
    thumbFrame: ['church:thumb-frame', 'payload', null],
    thumbCutout: ['church:thumb-cutout', 'payload', null],
    thumbModel: ['church:thumb-model', 'payload', null],
    thumbSave: ['church:thumb-save', 'payload', 'file'],
    thumbReveal: ['church:thumb-reveal', 'payload', null],
    thumbStore: ['church:thumb-store', 'payload', null],
    thumbCards: ['church:thumb-cards', 'nothing', null],
    thumbCardSave: ['church:thumb-card-save', 'payload', null],
    thumbCardOpen: ['church:thumb-card-open', 'payload', null],
    thumbCardPreview: ['church:thumb-card-preview', 'payload', null],
    thumbCardCopy: ['church:thumb-card-copy', 'payload', null],
    thumbCardRename: ['church:thumb-card-rename', 'payload', null],
    thumbCardRemove: ['church:thumb-card-remove', 'payload', null],
    thumbAiSource: ['church:thumb-ai-source', 'payload', null],
    thumbAiAudio: ['church:thumb-ai-audio', 'payload', null],
    thumbAiFrames: ['church:thumb-ai-frames', 'payload', null],
    thumbAiFrame: ['church:thumb-ai-frame', 'payload', null],
    thumbAiCall: ['church:thumb-ai-call', 'payload', 'late'],
    onThumbProgress: ['church:thumb-progress', 'asker'],
    dramaOpen: ['church:drama-open', 'payload', null],
    dramaDrop: ['church:drama-drop', 'payload', null],
    dramaPick: ['church:drama-pick', 'payload', 'late'],
    dramaStart: ['church:drama-start', 'payload', null],
    dramaRuns: ['church:drama-runs', 'nothing', null],
    dramaCastOk: ['church:drama-cast-ok', 'payload', null],
    dramaRedraw: ['church:drama-redraw', 'payload', 'late'],
    dramaStop: ['church:drama-stop', 'payload', null],
    dramaResume: ['church:drama-resume', 'payload', null],
    dramaMade: ['church:drama-made', 'payload', null],
    dramaMaterial: ['church:drama-material', 'payload', null],
    dramaRebuild: ['church:drama-rebuild', 'payload', null],
    onDramaProgress: ['church:drama-progress', 'asker'],
    songLyrics: ['church:song-lyrics', 'payload', 'late'],
    songMake: ['church:song-make', 'payload', 'late'],
    songHeard: ['church:song-heard', 'nothing', null],
    onSongArrived: ['church:song-arrived', 'asker'],
    songKeep: ['church:song-keep', 'payload', 'file'],
    songReveal: ['church:song-reveal', 'payload', null],
    songDrop: ['church:song-drop', 'payload', null],
    photoPick: ['church:photo-pick', 'payload', null],
    photoLook: ['church:photo-look', 'payload', null],
    photoBeat: ['church:photo-beat', 'payload', null],
    photoCancel: ['church:photo-cancel', 'nothing', null],
    photoClose: ['church:photo-close', 'payload', null],
    photoRender: ['church:photo-render', 'payload', 'film'],
    photoRenderDrop: ['church:photo-render-drop', 'payload', null],
    photoClipFrames: ['church:photo-clip-frames', 'payload', null],
    photoRecipes: ['church:photo-recipes', 'nothing', null],
    photoRecipeLoad: ['church:photo-recipe-load', 'payload', null],
    photoRecipeSave: ['church:photo-recipe-save', 'payload', null],
    onPhotoProgress: ['church:photo-progress', 'asker'],
  },
  telemetry: {
    enabled: ['qx:shorts:telemetry:enabled', 'nothing', null],
    getSetting: ['qx:shorts:telemetry:get', 'nothing', null],
    setOff: ['qx:shorts:telemetry:set', ['off'], null],
    event: ['qx:shorts:telemetry:event', ['name', 'props'], null],
    error: ['qx:shorts:telemetry:error', ['event'], null],
  },
  project: {
    list: ['qx:shorts:project:list', 'nothing', null],
    create: ['qx:shorts:project:create', 'payload', null],
    save: ['qx:shorts:project:save', 'payload', null],
    saveRevision: ['qx:shorts:project:save-revision', 'payload', null],
    load: ['qx:shorts:project:load', 'payload', null],
    remove: ['qx:shorts:project:remove', 'payload', null],
    copyFiles: ['qx:shorts:project:copy-files', 'payload', null],
    fingerprint: ['qx:shorts:project:fingerprint', 'payload', null],
  },
  jobs: {
    get: ['qx:shorts:jobs:get', 'nothing', null],
    seen: ['qx:shorts:jobs:seen', 'payload', null],
    quitLosses: ['qx:shorts:jobs:quit-losses', 'payload', null],
    onState: ['qx:shorts:jobs:state', 'all windows'],
  },
  orders: {
    giveBack: ['qx:shorts:orders:give-back', 'payload', null],
    areComing: ['qx:shorts:orders:coming', 'payload', null],
    missed: ['qx:shorts:orders:missed', 'nothing', null],
  },
  held: {
    take: ['qx:shorts:held:take', 'payload', null],
    drop: ['qx:shorts:held:drop', 'payload', null],
    peek: ['qx:shorts:held:peek', 'payload', null],
    list: ['qx:shorts:held:list', 'nothing', null],
    put: ['qx:shorts:held:put', 'payload', null],
  },
  sample: {
    open: ['qx:shorts:sample:open', 'text id', null],
  },
  media: {
    prepareTimeline: ['qx:shorts:media:prepare-timeline', 'payload', null],
    waveform: ['qx:shorts:media:waveform', 'payload', null],
    still: ['qx:shorts:media:still', 'payload', null],
    hasSound: ['qx:shorts:media:has-sound', 'payload', null],
    onState: ['qx:shorts:media:state', 'all windows'],
  },
  transcribe: {
    getState: ['qx:shorts:transcribe:get-state', 'nothing', null],
    downloadModel: ['qx:shorts:transcribe:download-model', 'nothing', null],
    cancelDownload: ['qx:shorts:transcribe:cancel-download', 'nothing', null],
    deleteModel: ['qx:shorts:transcribe:delete-model', 'nothing', null],
    start: ['qx:shorts:transcribe:start', 'payload', null],
    getHeld: ['qx:shorts:transcribe:get-held', 'payload', null],
    cancel: ['qx:shorts:transcribe:cancel', 'payload or null', null],
    retime: ['qx:shorts:transcribe:retime', 'payload', null],
    retimeAhead: ['qx:shorts:transcribe:retime-ahead', 'payload', null],
    onState: ['qx:shorts:transcribe:state', 'all windows'],
    onGraft: ['qx:shorts:transcribe:graft', 'all windows'],
    onDictProgress: ['qx:shorts:transcribe:dict-progress', 'all windows'],
  },
  shorts: {
    speed: ['qx:shorts:speed', 'both', null],
    getRuntimeInfo: ['qx:shorts:get-runtime-info', 'nothing', null],
    openPrivacy: ['qx:shorts:open-privacy', 'nothing', null],
    openTerms: ['qx:shorts:open-terms', 'nothing', null],
    openGplSource: ['qx:shorts:open-gpl-source', 'nothing', null],
    talkLocal: ['qx:shorts:talk:local', 'payload', null],
    talkLocalCancel: ['qx:shorts:talk:cancel', 'payload', null],
    talkLocalAvailable: ['qx:shorts:talk:available', 'nothing', null],
    getLicenses: ['qx:shorts:licenses:get', 'nothing', null],
    openLink: ['qx:shorts:open-link', ['url'], null],
    checkFfmpeg: ['qx:shorts:check-ffmpeg', 'nothing', null],
    getSilenceMap: ['qx:shorts:silence-map', 'payload', null],
    getAudioLevels: ['qx:shorts:audio-levels', 'payload', null],
    getCaptionRows: ['qx:shorts:caption-rows', 'payload', null],
    clearVoiceOnly: ['qx:shorts:voice-only:clear', 'nothing', null],
    exportXml: ['qx:shorts:export-xml', 'payload', 'file'],
    exportFcpxml: ['qx:shorts:export-fcpxml', 'payload', 'file'],
    exportCapcut: ['qx:shorts:export-capcut', 'payload', 'file'],
    capcutProjects: ['qx:shorts:capcut:projects', 'payload', null],
    capcutShow: ['qx:shorts:capcut:show', 'payload', null],
    listBgmTracks: ['qx:shorts:list-bgm-tracks', 'nothing', null],
    peekYouTube: ['qx:shorts:youtube:peek', 'payload', null],
    listBgmGenres: ['qx:shorts:list-bgm-genres', 'nothing', null],
    readBgm: ['qx:shorts:bgm:read', 'payload', null],
    fetchBgm: ['qx:shorts:bgm:fetch', 'payload', null],
    addBgmTracks: ['qx:shorts:add-bgm-tracks', 'nothing', null],
    openBgmFolder: ['qx:shorts:open-bgm-folder', 'nothing', null],
    saveTemplateShots: ['qx:shorts:save-template-shots', 'payload', null],
    selectVideo: ['qx:shorts:select-video', 'nothing', null],
    inspectVideo: ['qx:shorts:inspect-video', 'payload', null],
    downloadYouTubeVideo: ['qx:shorts:download-youtube-video', 'payload', 'download'],
    downloadDriveVideo: ['qx:shorts:download-drive-video', 'payload', 'download'],
    stopDownload: ['qx:shorts:download:stop', 'nothing', null],
    extractAudio: ['qx:shorts:extract-audio', 'payload', null],
    extractAudioChunks: ['qx:shorts:extract-audio-chunks', 'payload', null],
    renderPreview: ['qx:shorts:render-preview', 'payload', 'film'],
    renderSampleImage: ['qx:shorts:render-sample-image', 'payload', null],
    renderFrame: ['qx:shorts:render-frame', 'payload', null],
    renderShort: ['qx:shorts:render-short', 'both', 'film'],
    pickSavePath: ['qx:shorts:pick-save-path', 'payload', null],
    quickSavePlace: ['qx:shorts:quick-save-place', 'nothing', null],
    quickSaveHold: ['qx:shorts:quick-save-hold', 'nothing', null],
    moveOutput: ['qx:shorts:move-output', 'payload', null],
    renderBatch: ['qx:shorts:render-batch', 'payload', 'film'],
    renderBatchStop: ['qx:shorts:render-batch:stop', 'nothing', null],
    saveCoverImage: ['qx:shorts:save-cover-image', 'payload', 'file'],
    exportThumbnail: ['qx:shorts:export-thumbnail', ['payload'], 'file'],
    showOutput: ['qx:shorts:show-output', 'payload', null],
    recommend: ['qx:shorts:recommend', 'payload', 'late'],
    recommendCancel: ['qx:shorts:recommend:cancel', 'payload', null],
    recommendMoreSupported: ['qx:shorts:recommend:more-supported', 'nothing', null],
    recommendGenres2Supported: ['qx:shorts:recommend:genres2-supported', 'nothing', null],
    recommendInstructionsLimit: ['qx:shorts:recommend:instructions-limit', 'nothing', null],
    saySupported: ['qx:shorts:say:supported', 'nothing', null],
    sayAsk: ['qx:shorts:say:ask', 'payload', 'late'],
    sayCancel: ['qx:shorts:say:cancel', 'nothing', null],
    translate: ['qx:shorts:translate', 'payload', 'late'],
    translateLanguages: ['qx:shorts:translate:languages', 'nothing', null],
    onCapcutProgress: ['qx:shorts:capcut:progress', 'asker'],
    onBgmProgress: ['qx:shorts:bgm:progress', 'asker'],
    onDownloadProgress: ['qx:shorts:youtube:progress', 'asker'],
    onRenderProgress: ['qx:shorts:render-progress', 'asker'],
    onRenderBatchItem: ['qx:shorts:render-batch-item', 'asker'],
    onboarding: {
      get: ['qx:shorts:onboarding:get', 'nothing', null],
      set: ['qx:shorts:onboarding:set', 'payload', null],
      coach: ['qx:shorts:onboarding:coach', 'payload or null', null],
    },
    auth: {
      getState: ['qx:shorts:auth:get-state', 'nothing', null],
      login: ['qx:shorts:auth:login', 'payload', null],
      logout: ['qx:shorts:auth:logout', 'payload', null],
    },
    consent: {
      get: ['qx:shorts:consent:get', 'nothing', null],
      set: ['qx:shorts:consent:set', 'payload', null],
      answer: ['qx:shorts:consent:answer', 'payload', null],
      onAsk: ['qx:shorts:consent:ask', 'asker'],
    },
    account: {
      get: ['qx:shorts:account:get', 'nothing', null],
      deleteAccount: ['qx:shorts:account:delete', 'payload', null],
    },
    usageLog: {
      list: ['qx:shorts:usage-log:list', 'payload', null],
    },
    social: {
      accounts: ['qx:shorts:social:accounts', 'nothing', null],
      connect: ['qx:shorts:social:connect', 'payload', null],
      disconnect: ['qx:shorts:social:disconnect', 'payload', null],
      deletionGuide: ['qx:shorts:social:deletion-guide', 'payload', null],
      jobs: ['qx:shorts:social:jobs', 'payload', null],
      publish: ['qx:shorts:social:publish', 'payload', 'upload'],
      stop: ['qx:shorts:social:stop', 'nothing', null],
      features: ['qx:shorts:social:features', 'nothing', null],
      creatorInfo: ['qx:shorts:social:creator-info', 'payload', null],
      facebookPages: ['qx:shorts:social:facebook-pages', 'payload', null],
      seen: ['qx:shorts:social:seen', 'payload', null],
      ledger: ['qx:shorts:social:ledger', 'nothing', null],
      retry: ['qx:shorts:social:retry', 'payload', 'upload'],
      reveal: ['qx:shorts:social:reveal', 'payload', null],
    },
    diag: {
      report: ['qx:shorts:diag:report', 'payload', null],
      tail: ['qx:shorts:diag:tail', 'nothing', null],
      copy: ['qx:shorts:diag:copy', 'nothing', null],
      lastCrash: ['qx:shorts:diag:last-crash', 'nothing', null],
      sendCrash: ['qx:shorts:diag:send-crash', 'nothing', null],
      userDataNote: ['qx:shorts:diag:user-data-note', 'nothing', null],
      openOldUserData: ['qx:shorts:diag:open-old-user-data', 'nothing', null],
    },
    feedback: {
      contact: ['qx:shorts:feedback:contact', 'nothing', null],
      preview: ['qx:shorts:feedback:preview', 'nothing', null],
      send: ['qx:shorts:feedback:send', 'payload', null],
      mail: ['qx:shorts:feedback:mail', 'payload', null],
      rate: ['qx:shorts:feedback:rate', 'payload', null],
      mine: ['qx:shorts:feedback:mine', 'nothing', null],
      thread: ['qx:shorts:feedback:thread', 'payload', null],
      reply: ['qx:shorts:feedback:reply', 'payload', null],
    },
    fontStep: {
      get: ['qx:shorts:font-step:get', 'nothing', null],
      set: ['qx:shorts:font-step:set', 'payload', null],
    },
    text: {
      findSubtitles: ['qx:shorts:text:find-subtitles', 'payload', null],
    },
    source: {
      bars: ['qx:shorts:source:bars', 'payload', null],
    },
    product: {
      find: ['qx:shorts:product:find', 'payload', null],
    },
    speakers: {
      available: ['qx:shorts:speakers:available', 'nothing', null],
      label: ['qx:shorts:speakers:label', 'payload', 'analysis'],
      cancel: ['qx:shorts:speakers:cancel', 'payload', null],
      onProgress: ['qx:shorts:speakers:progress', 'asker'],
    },
    faces: {
      analyze: ['qx:shorts:faces:analyze', 'payload', null],
      track: ['qx:shorts:faces:track', 'payload', null],
      cancelTrack: ['qx:shorts:faces:track-cancel', 'payload', null],
      people: ['qx:shorts:faces:people', 'payload', null],
      upright: ['qx:shorts:faces:upright', 'payload', null],
      onProgress: ['qx:shorts:faces:progress', 'asker'],
    },
    personMask: {
      make: ['qx:shorts:person-mask:make', 'payload', null],
      status: ['qx:shorts:person-mask:status', 'payload', null],
      read: ['qx:shorts:person-mask:read', 'payload', null],
      cancel: ['qx:shorts:person-mask:cancel', 'payload', null],
      onProgress: ['qx:shorts:person-mask:progress', 'asker'],
    },
    appHello: {
      get: ['qx:shorts:app:hello', 'nothing', null],
      seen: ['qx:shorts:notice:seen', ['id'], null],
      act: ['qx:shorts:app:act', 'payload', null],
      onChange: ['qx:shorts:app:hello:changed', 'all windows'],
    },
    updates: {
      getState: ['qx:shorts:update:get-state', 'nothing', null],
      check: ['qx:shorts:update:check', 'nothing', null],
      download: ['qx:shorts:update:download', 'nothing', null],
      setActivity: ['qx:shorts:update:set-activity', 'payload', null],
      install: ['qx:shorts:update:install', 'nothing', null],
      onState: ['qx:shorts:update:state', 'main window'],
    },
    silence: {
      estimate: ['qx:shorts:silence:estimate', 'payload', null],
    },
    stage: {
      captions: ['qx:shorts:stage:captions', 'payload', null],
      captionsOfRevision: ['qx:shorts:stage:captions-of-revision', 'payload', null],
      fonts: ['qx:shorts:stage:fonts', 'payload', null],
      backdrop: ['qx:shorts:stage:backdrop', 'payload', null],
    },
    backgrounds: {
      list: ['qx:shorts:backgrounds:list', 'nothing', null],
    },
    voice: {
      status: ['qx:shorts:voice:status', 'payload', null],
      separate: ['qx:shorts:voice:separate', 'payload', 'analysis'],
      onProgress: ['qx:shorts:voice:progress', 'asker'],
    },
    angles: {
      add: ['qx:shorts:angles:add', 'payload', 'download'],
    },
    copy: {
      supported: ['qx:shorts:copy:supported', 'nothing', null],
      prefillSupported: ['qx:shorts:copy:prefill-supported', 'nothing', null],
      generate: ['qx:shorts:copy:generate', 'payload', 'late'],
    },
    longform: {
      supported: ['qx:shorts:longform:supported', 'nothing', null],
      plan: ['qx:shorts:longform:plan', 'payload', 'late'],
      cancel: ['qx:shorts:longform:cancel', 'payload', null],
    },
    tools: {
      pick: ['qx:shorts:tools:pick', 'nothing', null],
      drop: ['qx:shorts:tools:drop', 'payload', null],
      run: ['qx:shorts:tools:run', 'payload', 'file'],
      faces: ['qx:shorts:tools:faces', 'payload', null],
      cancel: ['qx:shorts:tools:cancel', 'nothing', null],
      reveal: ['qx:shorts:tools:reveal', 'payload', null],
      thumb: ['qx:shorts:tools:thumb', 'payload', null],
      thumbSave: ['qx:shorts:tools:thumb-save', 'payload', 'file'],
      thumbAi: ['qx:shorts:tools:thumb-ai', 'payload', 'late'],
      thumbAiState: ['qx:shorts:tools:thumb-ai-state', 'payload', null],
      onProgress: ['qx:shorts:tools:progress', 'asker'],
    },
    stickers: {
      list: ['qx:shorts:stickers:list', 'nothing', null],
      emojiCatalog: ['qx:shorts:stickers:emoji-catalog', 'nothing', null],
      emoji: ['qx:shorts:stickers:emoji', 'payload', null],
    },
    unmadeClips: {
      get: ['qx:shorts:unmade-clips:get', 'nothing', null],
      note: ['qx:shorts:unmade-clips:note', 'payload', null],
    },
    exportFolder: {
      ensure: ['qx:shorts:export-folder:ensure', 'nothing', null],
      change: ['qx:shorts:export-folder:change', 'payload', null],
    },
    library: {
      list: ['qx:shorts:library:list', 'nothing', null],
      thumb: ['qx:shorts:library:thumb', 'payload', null],
      hide: ['qx:shorts:library:hide', 'payload', null],
      reveal: ['qx:shorts:library:reveal', 'payload', null],
      relink: ['qx:shorts:library:relink', 'payload', null],
      scan: ['qx:shorts:library:scan', 'nothing', null],
      add: ['qx:shorts:library:add', 'payload', null],
    },
    myStats: {
      get: ['qx:shorts:my-stats:get', 'nothing', null],
      refresh: ['qx:shorts:my-stats:refresh', 'empty record', null],
    },
    ebook: {
      pdf: ['qx:ebook:pdf', 'payload', 'file'],
    },
    carousel: {
      save: ['qx:shorts:carousel:save', 'payload', 'file'],
      cancel: ['qx:shorts:carousel:cancel', 'nothing', null],
      onProgress: ['qx:shorts:carousel:progress', 'asker'],
    },
    brandMark: {
      get: ['qx:shorts:brand-mark:get', 'nothing', null],
    },
    assets: {
      list: ['qx:shorts:assets:list', 'payload', null],
      add: ['qx:shorts:assets:add', 'payload', 'download'],
      cropStrip: ['qx:shorts:assets:crop-strip', 'payload', null],
      remove: ['qx:shorts:assets:remove', 'payload', null],
      listAll: ['qx:shorts:assets:list-all', 'nothing', null],
      addAny: ['qx:shorts:assets:add-any', 'nothing', 'download'],
      addPaths: ['qx:shorts:assets:add-paths', 'payload', 'download'],
      copy: ['qx:shorts:assets:copy', 'payload', 'download'],
      fromProjects: ['qx:shorts:assets:from-projects', 'payload', null],
      takeVoice: ['qx:shorts:assets:take-voice', 'payload', null],
      showUsed: ['qx:shorts:assets:show-used', 'payload', null],
      onProgress: ['qx:shorts:assets:progress', 'asker'],
    },
    fonts: {
      list: ['qx:shorts:fonts:list', 'nothing', null],
      add: ['qx:shorts:fonts:add', 'nothing', null],
      remove: ['qx:shorts:fonts:remove', 'payload', null],
      catalog: ['qx:shorts:fonts:catalog', 'nothing', null],
      install: ['qx:shorts:fonts:install', 'payload', null],
    },
    captions: {
      export: ['qx:shorts:captions:export', 'payload', 'file'],
      readFile: ['qx:shorts:captions:read-file', 'nothing', null],
    },
    templates: {
      list: ['qx:shorts:templates:list', 'nothing', null],
      save: ['qx:shorts:templates:save', 'payload', null],
      remove: ['qx:shorts:templates:remove', 'payload', null],
      rename: ['qx:shorts:templates:rename', 'payload', null],
      duplicate: ['qx:shorts:templates:duplicate', 'payload', null],
      touch: ['qx:shorts:templates:touch', 'payload', null],
    },
    design: {
      supported: ['qx:shorts:design:supported', 'nothing', null],
      fromReference: ['qx:shorts:design:reference', 'payload', 'late'],
    },
    keep: {
      get: ['qx:shorts:keep:get', 'nothing', null],
      setLook: ['qx:shorts:keep:set-look', 'payload', null],
      addTextStyle: ['qx:shorts:keep:add-text-style', 'payload', null],
      removeTextStyle: ['qx:shorts:keep:remove-text-style', 'payload', null],
      addStyle: ['qx:shorts:keep:add-style', 'payload', null],
      removeStyle: ['qx:shorts:keep:remove-style', 'payload', null],
      setProjectTags: ['qx:shorts:keep:set-project-tags', 'payload', null],
      addFavoriteColor: ['qx:shorts:keep:add-favorite-color', 'payload', null],
      removeFavoriteColor: ['qx:shorts:keep:remove-favorite-color', 'payload', null],
      getSpot: ['qx:shorts:keep:get-spot', 'payload', null],
      setSpot: ['qx:shorts:keep:set-spot', 'payload', null],
    },
    sources: {
      location: ['qx:shorts:sources:location', 'nothing', null],
      openFolder: ['qx:shorts:sources:open-folder', 'nothing', null],
      summary: ['qx:shorts:sources:summary', 'nothing', null],
      list: ['qx:shorts:sources:list', 'payload', null],
      clean: ['qx:shorts:sources:clean', 'payload', null],
    },
    dictionary: {
      list: ['qx:shorts:dictionary:list', 'nothing', null],
      add: ['qx:shorts:dictionary:add', 'payload', null],
      remove: ['qx:shorts:dictionary:remove', 'payload', null],
    },
    channel: {
      insights: ['qx:shorts:channel:insights', 'payload', 'late'],
      plan: ['qx:shorts:channel:plan', 'payload', 'late'],
      onPart: ['qx:shorts:channel:part', 'asker'],
      plans: {
        list: ['qx:shorts:channel:plans:list', 'nothing', null],
        remove: ['qx:shorts:channel:plans:remove', 'payload', null],
        note: ['qx:shorts:channel:plans:note', 'payload', null],
        made: ['qx:shorts:channel:plans:made', 'payload', null],
      },
    },
    channelWatch: {
      get: ['qx:shorts:channel-watch:get', 'nothing', null],
      add: ['qx:shorts:channel-watch:add', 'payload', null],
      remove: ['qx:shorts:channel-watch:remove', 'payload', null],
      seen: ['qx:shorts:channel-watch:seen', 'payload', null],
      auto: ['qx:shorts:channel-watch:auto', 'payload', null],
      onState: ['qx:shorts:channel-watch:state', 'all windows'],
    },
    autoDraft: {
      get: ['qx:shorts:auto-draft:get', 'nothing', null],
      take: ['qx:shorts:auto-draft:take', 'payload', null],
      finish: ['qx:shorts:auto-draft:finish', 'payload', null],
      download: ['qx:shorts:auto-draft:download', 'payload', null],
      transcribe: ['qx:shorts:auto-draft:transcribe', 'payload', null],
      recommend: ['qx:shorts:auto-draft:recommend', 'payload', null],
      viewed: ['qx:shorts:auto-draft:viewed', 'payload', null],
      runs: ['qx:shorts:auto-draft:runs', 'nothing', null],
      runNow: ['qx:shorts:auto-draft:run-now', 'nothing', null],
      onState: ['qx:shorts:auto-draft:state', 'all windows'],
      onWindowHidden: ['qx:shorts:auto-draft:window-hidden', 'main window'],
    },
    draftPublish: {
      take: ['qx:shorts:draft-publish:take', 'payload', null],
      done: ['qx:shorts:draft-publish:done', 'payload', null],
      list: ['qx:shorts:draft-publish:list', 'nothing', null],
    },
    discover: {
      popular: ['qx:shorts:discover:popular', 'payload', null],
      search: ['qx:shorts:discover:search', 'payload', null],
      channels: ['qx:shorts:discover:channels', 'payload', null],
      thumb: ['qx:shorts:discover:thumb', 'payload', null],
      open: ['qx:shorts:discover:open', 'payload', null],
      saved: {
        list: ['qx:shorts:discover:saved:list', 'nothing', null],
        put: ['qx:shorts:discover:saved:put', 'payload', null],
        remove: ['qx:shorts:discover:saved:remove', 'payload', null],
        note: ['qx:shorts:discover:saved:note', 'payload', null],
      },
    },
    tts: {
      speak: ['qx:shorts:tts:speak', 'payload', 'late'],
      read: ['qx:shorts:tts:read', 'payload', null],
      voices: ['qx:shorts:tts:voices', 'payload', null],
      sample: ['qx:shorts:tts:sample', 'payload', null],
      stitch: ['qx:shorts:tts:stitch', 'payload', null],
      keep: ['qx:shorts:tts:keep', 'payload', null],
    },
    precisionAlign: {
      getState: ['qx:shorts:precision-align:get-state', 'nothing', null],
      download: ['qx:shorts:precision-align:download', 'nothing', null],
      cancelDownload: ['qx:shorts:precision-align:cancel-download', 'nothing', null],
      deleteModel: ['qx:shorts:precision-align:delete-model', 'nothing', null],
      align: ['qx:shorts:precision-align:align', 'payload', null],
      cancel: ['qx:shorts:precision-align:cancel', 'nothing', null],
      onState: ['qx:shorts:precision-align:state', 'all windows'],
    },
    stock: {
      status: ['qx:shorts:stock:status', 'nothing', null],
      search: ['qx:shorts:stock:search', 'payload', null],
      fetch: ['qx:shorts:stock:fetch', 'payload', 'download'],
      cancel: ['qx:shorts:stock:cancel', 'nothing', null],
      open: ['qx:shorts:stock:open', 'payload', null],
      onProgress: ['qx:shorts:stock:progress', 'asker'],
    },
    scratch: {
      read: ['qx:shorts:scratch:read', 'payload', null],
      keepPage: ['qx:shorts:scratch:keep-page', 'payload', null],
      keptPage: ['qx:shorts:scratch:kept-page', 'nothing', null],
      plan: ['qx:shorts:scratch:plan', 'payload', 'late'],
      asset: ['qx:shorts:scratch:asset', 'payload', 'late'],
      voice: ['qx:shorts:scratch:voice', 'payload', 'late'],
      build: ['qx:shorts:scratch:build', 'payload', null],
      buildCancel: ['qx:shorts:scratch:build-cancel', 'payload', null],
      run: ['qx:shorts:scratch:run', 'payload', null],
      resume: ['qx:shorts:scratch:resume', 'payload', null],
      runs: ['qx:shorts:scratch:runs', 'nothing', null],
      pictures: ['qx:shorts:scratch:pictures', 'payload', null],
      made: ['qx:shorts:scratch:made', 'payload', null],
      stop: ['qx:shorts:scratch:stop', 'payload', null],
      scenes: ['qx:shorts:scratch:scenes', 'payload', null],
      seed: ['qx:shorts:scratch:seed', 'payload', null],
      swap: ['qx:shorts:scratch:swap', 'payload', null],
      cards: ['qx:shorts:scratch:cards', 'payload', null],
      swapLanded: ['qx:shorts:scratch:swap-landed', 'payload', null],
      swapStop: ['qx:shorts:scratch:swap-stop', 'payload', null],
      onProgress: ['qx:shorts:scratch:progress', 'asker'],
      onRunProgress: ['qx:shorts:scratch:run-progress', 'all windows'],
      onSwapProgress: ['qx:shorts:scratch:swap-progress', 'all windows'],
    },
    ai: {
      features: ['qx:shorts:ai:features', 'nothing', null],
      create: ['qx:shorts:ai:create', 'payload', null],
      poll: ['qx:shorts:ai:poll', 'payload', null],
      cancel: ['qx:shorts:ai:cancel', 'payload', null],
      voice: ['qx:shorts:ai:voice', 'payload', 'late'],
      share: ['qx:shorts:ai:share', 'payload', null],
      onProgress: ['qx:shorts:ai:progress', 'asker'],
      onReceived: ['qx:shorts:ai:received', 'asker'],
    },
    share: {
      features: ['qx:shorts:share:features', 'nothing', null],
      create: ['qx:shorts:share:create', 'payload', 'upload'],
      cancel: ['qx:shorts:share:cancel', 'nothing', null],
      list: ['qx:shorts:share:list', 'nothing', null],
      update: ['qx:shorts:share:update', 'payload', null],
      stop: ['qx:shorts:share:stop', 'payload', null],
      comments: ['qx:shorts:share:comments', 'payload', null],
      deleteComment: ['qx:shorts:share:delete-comment', 'payload', null],
      markRead: ['qx:shorts:share:read', 'payload', null],
      onProgress: ['qx:shorts:share:progress', 'asker'],
    },
  },
} as const satisfies BridgeTree;

const PUSH_TARGETS: readonly unknown[] = ['asker', 'main window', 'all windows'] satisfies PushTarget[];

export function isPushRow(row: RequestRow | PushRow): row is PushRow {
  return PUSH_TARGETS.includes(row[1]);
}

export function isRow(member: RequestRow | PushRow | BridgeTree): member is RequestRow | PushRow {
  return Array.isArray(member);
}

function rowsOf(tree: BridgeTree): (RequestRow | PushRow)[] {
  return Object.values(tree).flatMap((member) => (isRow(member) ? [member] : rowsOf(member)));
}

type RowsOf<Tree> = Tree extends readonly unknown[]
  ? Tree
  : { [Member in keyof Tree]: RowsOf<Tree[Member]> }[keyof Tree];
type Row = RowsOf<typeof BRIDGE>;

export type PushChannel = Extract<Row, PushRow>[0];
export type PushChannelTo<Target extends PushTarget> = Extract<Row, readonly [string, Target]>[0];
export type RequestChannel = Exclude<Row, PushRow>[0];
export type ChannelLosing<Loss extends QuitLoss> = Extract<Row, readonly [string, Sends, Loss]>[0];

const ROWS = rowsOf(BRIDGE);

/** What the user would lose if he left while a request runs. The question before leaving is asked from this. */
export const REQUEST_LOSSES: ReadonlyMap<string, QuitLoss | null> = new Map(
  ROWS.flatMap((row) => (isPushRow(row) ? [] : [[row[0], row[2]]])),
);

export const PUSHES = new Map(ROWS.filter(isPushRow)) as ReadonlyMap<PushChannel, PushTarget>;
