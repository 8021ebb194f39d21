/**
 * Everything that page and core say to each other. The page's `qxDesktop` has the shape of this table; the
 * core registers its handlers against the same channels. What the channels carry is declared in `contract.ts`.
 *
 * A request's second field tells what its method sends, a push's second field tells who receives it.
 */

/** A list names the fields of the one record that is made from the method's parameters. */
export type Sends =
  | 'nothing'
  | 'payload'
  | 'payload or null'
  /** Two parameters as two arguments. */
  | 'both'
  | 'empty record'
  /** A record with the payload's `id` when that is a text, else without it. */
  | 'text id'
  | readonly string[];

/** `asker` is the page whose request is running. */
export type PushTarget = 'asker' | 'main window' | 'all windows';

export type RequestRow = readonly [channel: string, sends: Sends];
export type PushRow = readonly [channel: string, target: PushTarget];

export interface BridgeTree {
  readonly [member: string]: RequestRow | PushRow | BridgeTree;
}

export const BRIDGE = {
  church: {
    sermonRange: ['church:sermon-range', 'payload'],
    profile: ['church:profile', 'nothing'],
    sermons: ['church:sermons', 'payload'],
    assets: ['church:assets', 'nothing'],
    templateSample: ['church:template-sample', 'nothing'],
    pendingSermon: ['church:pending-sermon', 'nothing'],
    worshipFiles: ['church:worship-files', 'payload'],
    worshipLyricSync: ['church:worship-lyric-sync', 'payload'],
    intakeCancel: ['church:intake-cancel', 'nothing'],
    textSize: ['church:text-size', 'payload'],
    shareCopy: ['church:share-copy', 'payload'],
    onIntakeProgress: ['church:intake-progress', 'asker'],
    libraryList: ['church:library-list', 'nothing'],
    libraryPreview: ['church:library-preview', 'payload'],
    libraryGet: ['church:library-get', 'payload'],
    libraryCancel: ['church:library-cancel', 'nothing'],
    libraryReveal: ['church:library-reveal', 'payload'],
    libraryUpload: ['church:library-upload', 'payload'],
    libraryShow: ['church:library-show', 'payload'],
    onLibraryProgress: ['church:library-progress', 'asker'],
    thumbPhoto: ['church:thumb-photo', 'payload'],
    thumbRead: ['church:thumb-read', 'payload'],
    thumbFrame: ['church:thumb-frame', 'payload'],
    thumbCutout: ['church:thumb-cutout', 'payload'],
    thumbModel: ['church:thumb-model', 'payload'],
    thumbSave: ['church:thumb-save', 'payload'],
    thumbReveal: ['church:thumb-reveal', 'payload'],
    thumbStore: ['church:thumb-store', 'payload'],
    thumbCards: ['church:thumb-cards', 'nothing'],
    thumbCardSave: ['church:thumb-card-save', 'payload'],
    thumbCardOpen: ['church:thumb-card-open', 'payload'],
    thumbCardPreview: ['church:thumb-card-preview', 'payload'],
    thumbCardCopy: ['church:thumb-card-copy', 'payload'],
    thumbCardRename: ['church:thumb-card-rename', 'payload'],
    thumbCardRemove: ['church:thumb-card-remove', 'payload'],
    thumbAiSource: ['church:thumb-ai-source', 'payload'],
    thumbAiAudio: ['church:thumb-ai-audio', 'payload'],
    thumbAiFrames: ['church:thumb-ai-frames', 'payload'],
    thumbAiFrame: ['church:thumb-ai-frame', 'payload'],
    thumbAiCall: ['church:thumb-ai-call', 'payload'],
    onThumbProgress: ['church:thumb-progress', 'asker'],
    dramaOpen: ['church:drama-open', 'payload'],
    dramaDrop: ['church:drama-drop', 'payload'],
    dramaPick: ['church:drama-pick', 'payload'],
    dramaStart: ['church:drama-start', 'payload'],
    dramaRuns: ['church:drama-runs', 'nothing'],
    dramaCastOk: ['church:drama-cast-ok', 'payload'],
    dramaRedraw: ['church:drama-redraw', 'payload'],
    dramaStop: ['church:drama-stop', 'payload'],
    dramaResume: ['church:drama-resume', 'payload'],
    dramaMade: ['church:drama-made', 'payload'],
    dramaMaterial: ['church:drama-material', 'payload'],
    dramaRebuild: ['church:drama-rebuild', 'payload'],
    onDramaProgress: ['church:drama-progress', 'asker'],
    songLyrics: ['church:song-lyrics', 'payload'],
    songMake: ['church:song-make', 'payload'],
    songKeep: ['church:song-keep', 'payload'],
    songReveal: ['church:song-reveal', 'payload'],
    songDrop: ['church:song-drop', 'payload'],
    photoPick: ['church:photo-pick', 'payload'],
    photoLook: ['church:photo-look', 'payload'],
    photoBeat: ['church:photo-beat', 'payload'],
    photoCancel: ['church:photo-cancel', 'nothing'],
    photoClose: ['church:photo-close', 'payload'],
    photoRender: ['church:photo-render', 'payload'],
    photoRenderDrop: ['church:photo-render-drop', 'payload'],
    photoClipFrames: ['church:photo-clip-frames', 'payload'],
    photoRecipes: ['church:photo-recipes', 'nothing'],
    photoRecipeLoad: ['church:photo-recipe-load', 'payload'],
    photoRecipeSave: ['church:photo-recipe-save', 'payload'],
    onPhotoProgress: ['church:photo-progress', 'asker'],
  },
  telemetry: {
    enabled: ['qx:shorts:telemetry:enabled', 'nothing'],
    getSetting: ['qx:shorts:telemetry:get', 'nothing'],
    setOff: ['qx:shorts:telemetry:set', ['off']],
    event: ['qx:shorts:telemetry:event', ['name', 'props']],
    error: ['qx:shorts:telemetry:error', ['event']],
  },
  project: {
    list: ['qx:shorts:project:list', 'nothing'],
    create: ['qx:shorts:project:create', 'payload'],
    save: ['qx:shorts:project:save', 'payload'],
    saveRevision: ['qx:shorts:project:save-revision', 'payload'],
    load: ['qx:shorts:project:load', 'payload'],
    remove: ['qx:shorts:project:remove', 'payload'],
    copyFiles: ['qx:shorts:project:copy-files', 'payload'],
    fingerprint: ['qx:shorts:project:fingerprint', 'payload'],
  },
  jobs: {
    get: ['qx:shorts:jobs:get', 'nothing'],
    seen: ['qx:shorts:jobs:seen', 'payload'],
    onState: ['qx:shorts:jobs:state', 'all windows'],
  },
  held: {
    take: ['qx:shorts:held:take', 'payload'],
    drop: ['qx:shorts:held:drop', 'payload'],
    peek: ['qx:shorts:held:peek', 'payload'],
    list: ['qx:shorts:held:list', 'nothing'],
    put: ['qx:shorts:held:put', 'payload'],
  },
  sample: {
    open: ['qx:shorts:sample:open', 'text id'],
  },
  media: {
    prepareTimeline: ['qx:shorts:media:prepare-timeline', 'payload'],
    waveform: ['qx:shorts:media:waveform', 'payload'],
    still: ['qx:shorts:media:still', 'payload'],
    hasSound: ['qx:shorts:media:has-sound', 'payload'],
    onState: ['qx:shorts:media:state', 'all windows'],
  },
  transcribe: {
    getState: ['qx:shorts:transcribe:get-state', 'nothing'],
    downloadModel: ['qx:shorts:transcribe:download-model', 'nothing'],
    cancelDownload: ['qx:shorts:transcribe:cancel-download', 'nothing'],
    deleteModel: ['qx:shorts:transcribe:delete-model', 'nothing'],
    start: ['qx:shorts:transcribe:start', 'payload'],
    cancel: ['qx:shorts:transcribe:cancel', 'payload or null'],
    retime: ['qx:shorts:transcribe:retime', 'payload'],
    retimeAhead: ['qx:shorts:transcribe:retime-ahead', 'payload'],
    onState: ['qx:shorts:transcribe:state', 'all windows'],
    onGraft: ['qx:shorts:transcribe:graft', 'all windows'],
    onDictProgress: ['qx:shorts:transcribe:dict-progress', 'all windows'],
  },
  shorts: {
    speed: ['qx:shorts:speed', 'both'],
    getRuntimeInfo: ['qx:shorts:get-runtime-info', 'nothing'],
    openPrivacy: ['qx:shorts:open-privacy', 'nothing'],
    openTerms: ['qx:shorts:open-terms', 'nothing'],
    openGplSource: ['qx:shorts:open-gpl-source', 'nothing'],
    talkLocal: ['qx:shorts:talk:local', 'payload'],
    talkLocalCancel: ['qx:shorts:talk:cancel', 'payload'],
    talkLocalAvailable: ['qx:shorts:talk:available', 'nothing'],
    getLicenses: ['qx:shorts:licenses:get', 'nothing'],
    openLink: ['qx:shorts:open-link', ['url']],
    checkFfmpeg: ['qx:shorts:check-ffmpeg', 'nothing'],
    getSilenceMap: ['qx:shorts:silence-map', 'payload'],
    getAudioLevels: ['qx:shorts:audio-levels', 'payload'],
    getCaptionRows: ['qx:shorts:caption-rows', 'payload'],
    clearVoiceOnly: ['qx:shorts:voice-only:clear', 'nothing'],
    exportXml: ['qx:shorts:export-xml', 'payload'],
    exportFcpxml: ['qx:shorts:export-fcpxml', 'payload'],
    exportCapcut: ['qx:shorts:export-capcut', 'payload'],
    capcutProjects: ['qx:shorts:capcut:projects', 'payload'],
    capcutShow: ['qx:shorts:capcut:show', 'payload'],
    listBgmTracks: ['qx:shorts:list-bgm-tracks', 'nothing'],
    peekYouTube: ['qx:shorts:youtube:peek', 'payload'],
    listBgmGenres: ['qx:shorts:list-bgm-genres', 'nothing'],
    readBgm: ['qx:shorts:bgm:read', 'payload'],
    fetchBgm: ['qx:shorts:bgm:fetch', 'payload'],
    addBgmTracks: ['qx:shorts:add-bgm-tracks', 'nothing'],
    openBgmFolder: ['qx:shorts:open-bgm-folder', 'nothing'],
    saveTemplateShots: ['qx:shorts:save-template-shots', 'payload'],
    selectVideo: ['qx:shorts:select-video', 'nothing'],
    inspectVideo: ['qx:shorts:inspect-video', 'payload'],
    downloadYouTubeVideo: ['qx:shorts:download-youtube-video', 'payload'],
    downloadDriveVideo: ['qx:shorts:download-drive-video', 'payload'],
    stopDownload: ['qx:shorts:download:stop', 'nothing'],
    extractAudio: ['qx:shorts:extract-audio', 'payload'],
    extractAudioChunks: ['qx:shorts:extract-audio-chunks', 'payload'],
    renderPreview: ['qx:shorts:render-preview', 'payload'],
    renderSampleImage: ['qx:shorts:render-sample-image', 'payload'],
    renderFrame: ['qx:shorts:render-frame', 'payload'],
    renderShort: ['qx:shorts:render-short', 'both'],
    pickSavePath: ['qx:shorts:pick-save-path', 'payload'],
    quickSavePlace: ['qx:shorts:quick-save-place', 'nothing'],
    quickSaveHold: ['qx:shorts:quick-save-hold', 'nothing'],
    moveOutput: ['qx:shorts:move-output', 'payload'],
    renderBatch: ['qx:shorts:render-batch', 'payload'],
    renderBatchStop: ['qx:shorts:render-batch:stop', 'nothing'],
    saveCoverImage: ['qx:shorts:save-cover-image', 'payload'],
    exportThumbnail: ['qx:shorts:export-thumbnail', ['payload']],
    showOutput: ['qx:shorts:show-output', 'payload'],
    recommend: ['qx:shorts:recommend', 'payload'],
    recommendCancel: ['qx:shorts:recommend:cancel', 'payload'],
    recommendMoreSupported: ['qx:shorts:recommend:more-supported', 'nothing'],
    recommendGenres2Supported: ['qx:shorts:recommend:genres2-supported', 'nothing'],
    recommendInstructionsLimit: ['qx:shorts:recommend:instructions-limit', 'nothing'],
    saySupported: ['qx:shorts:say:supported', 'nothing'],
    sayAsk: ['qx:shorts:say:ask', 'payload'],
    sayCancel: ['qx:shorts:say:cancel', 'nothing'],
    translate: ['qx:shorts:translate', 'payload'],
    translateLanguages: ['qx:shorts:translate:languages', 'nothing'],
    onCapcutProgress: ['qx:shorts:capcut:progress', 'asker'],
    onBgmProgress: ['qx:shorts:bgm:progress', 'asker'],
    onDownloadProgress: ['qx:shorts:youtube:progress', 'asker'],
    onRenderProgress: ['qx:shorts:render-progress', 'asker'],
    onRenderBatchItem: ['qx:shorts:render-batch-item', 'asker'],
    onboarding: {
      get: ['qx:shorts:onboarding:get', 'nothing'],
      set: ['qx:shorts:onboarding:set', 'payload'],
      coach: ['qx:shorts:onboarding:coach', 'payload or null'],
    },
    auth: {
      getState: ['qx:shorts:auth:get-state', 'nothing'],
      login: ['qx:shorts:auth:login', 'payload'],
      logout: ['qx:shorts:auth:logout', 'payload'],
    },
    consent: {
      get: ['qx:shorts:consent:get', 'nothing'],
      set: ['qx:shorts:consent:set', 'payload'],
      answer: ['qx:shorts:consent:answer', 'payload'],
      onAsk: ['qx:shorts:consent:ask', 'asker'],
    },
    account: {
      get: ['qx:shorts:account:get', 'nothing'],
      deleteAccount: ['qx:shorts:account:delete', 'payload'],
    },
    usageLog: {
      list: ['qx:shorts:usage-log:list', 'payload'],
    },
    social: {
      accounts: ['qx:shorts:social:accounts', 'nothing'],
      connect: ['qx:shorts:social:connect', 'payload'],
      disconnect: ['qx:shorts:social:disconnect', 'payload'],
      deletionGuide: ['qx:shorts:social:deletion-guide', 'payload'],
      jobs: ['qx:shorts:social:jobs', 'payload'],
      publish: ['qx:shorts:social:publish', 'payload'],
      features: ['qx:shorts:social:features', 'nothing'],
      creatorInfo: ['qx:shorts:social:creator-info', 'payload'],
      facebookPages: ['qx:shorts:social:facebook-pages', 'payload'],
      seen: ['qx:shorts:social:seen', 'payload'],
      ledger: ['qx:shorts:social:ledger', 'nothing'],
      retry: ['qx:shorts:social:retry', 'payload'],
      reveal: ['qx:shorts:social:reveal', 'payload'],
    },
    diag: {
      report: ['qx:shorts:diag:report', 'payload'],
      tail: ['qx:shorts:diag:tail', 'nothing'],
      copy: ['qx:shorts:diag:copy', 'nothing'],
      lastCrash: ['qx:shorts:diag:last-crash', 'nothing'],
      sendCrash: ['qx:shorts:diag:send-crash', 'nothing'],
      userDataNote: ['qx:shorts:diag:user-data-note', 'nothing'],
      openOldUserData: ['qx:shorts:diag:open-old-user-data', 'nothing'],
    },
    feedback: {
      contact: ['qx:shorts:feedback:contact', 'nothing'],
      preview: ['qx:shorts:feedback:preview', 'nothing'],
      send: ['qx:shorts:feedback:send', 'payload'],
      mail: ['qx:shorts:feedback:mail', 'payload'],
      rate: ['qx:shorts:feedback:rate', 'payload'],
      mine: ['qx:shorts:feedback:mine', 'nothing'],
      thread: ['qx:shorts:feedback:thread', 'payload'],
      reply: ['qx:shorts:feedback:reply', 'payload'],
    },
    fontStep: {
      get: ['qx:shorts:font-step:get', 'nothing'],
      set: ['qx:shorts:font-step:set', 'payload'],
    },
    text: {
      findSubtitles: ['qx:shorts:text:find-subtitles', 'payload'],
    },
    source: {
      bars: ['qx:shorts:source:bars', 'payload'],
    },
    product: {
      find: ['qx:shorts:product:find', 'payload'],
    },
    speakers: {
      available: ['qx:shorts:speakers:available', 'nothing'],
      label: ['qx:shorts:speakers:label', 'payload'],
      cancel: ['qx:shorts:speakers:cancel', 'payload'],
      onProgress: ['qx:shorts:speakers:progress', 'asker'],
    },
    faces: {
      analyze: ['qx:shorts:faces:analyze', 'payload'],
      track: ['qx:shorts:faces:track', 'payload'],
      cancelTrack: ['qx:shorts:faces:track-cancel', 'payload'],
      people: ['qx:shorts:faces:people', 'payload'],
      upright: ['qx:shorts:faces:upright', 'payload'],
      onProgress: ['qx:shorts:faces:progress', 'asker'],
    },
    personMask: {
      make: ['qx:shorts:person-mask:make', 'payload'],
      status: ['qx:shorts:person-mask:status', 'payload'],
      read: ['qx:shorts:person-mask:read', 'payload'],
      cancel: ['qx:shorts:person-mask:cancel', 'payload'],
      onProgress: ['qx:shorts:person-mask:progress', 'asker'],
    },
    appHello: {
      get: ['qx:shorts:app:hello', 'nothing'],
      seen: ['qx:shorts:notice:seen', ['id']],
      act: ['qx:shorts:app:act', 'payload'],
      onChange: ['qx:shorts:app:hello:changed', 'all windows'],
    },
    updates: {
      getState: ['qx:shorts:update:get-state', 'nothing'],
      check: ['qx:shorts:update:check', 'nothing'],
      download: ['qx:shorts:update:download', 'nothing'],
      setActivity: ['qx:shorts:update:set-activity', 'payload'],
      install: ['qx:shorts:update:install', 'nothing'],
      onState: ['qx:shorts:update:state', 'main window'],
    },
    silence: {
      estimate: ['qx:shorts:silence:estimate', 'payload'],
    },
    stage: {
      captions: ['qx:shorts:stage:captions', 'payload'],
      captionsOfRevision: ['qx:shorts:stage:captions-of-revision', 'payload'],
      fonts: ['qx:shorts:stage:fonts', 'payload'],
      backdrop: ['qx:shorts:stage:backdrop', 'payload'],
    },
    backgrounds: {
      list: ['qx:shorts:backgrounds:list', 'nothing'],
    },
    voice: {
      status: ['qx:shorts:voice:status', 'payload'],
      separate: ['qx:shorts:voice:separate', 'payload'],
      onProgress: ['qx:shorts:voice:progress', 'asker'],
    },
    angles: {
      add: ['qx:shorts:angles:add', 'payload'],
    },
    copy: {
      supported: ['qx:shorts:copy:supported', 'nothing'],
      prefillSupported: ['qx:shorts:copy:prefill-supported', 'nothing'],
      generate: ['qx:shorts:copy:generate', 'payload'],
    },
    longform: {
      supported: ['qx:shorts:longform:supported', 'nothing'],
      plan: ['qx:shorts:longform:plan', 'payload'],
      cancel: ['qx:shorts:longform:cancel', 'payload'],
    },
    tools: {
      pick: ['qx:shorts:tools:pick', 'nothing'],
      drop: ['qx:shorts:tools:drop', 'payload'],
      run: ['qx:shorts:tools:run', 'payload'],
      cancel: ['qx:shorts:tools:cancel', 'nothing'],
      reveal: ['qx:shorts:tools:reveal', 'payload'],
      thumb: ['qx:shorts:tools:thumb', 'payload'],
      thumbSave: ['qx:shorts:tools:thumb-save', 'payload'],
      thumbAi: ['qx:shorts:tools:thumb-ai', 'payload'],
      thumbAiState: ['qx:shorts:tools:thumb-ai-state', 'payload'],
      onProgress: ['qx:shorts:tools:progress', 'asker'],
    },
    stickers: {
      list: ['qx:shorts:stickers:list', 'nothing'],
      emojiCatalog: ['qx:shorts:stickers:emoji-catalog', 'nothing'],
      emoji: ['qx:shorts:stickers:emoji', 'payload'],
    },
    exportFolder: {
      ensure: ['qx:shorts:export-folder:ensure', 'nothing'],
      change: ['qx:shorts:export-folder:change', 'payload'],
    },
    library: {
      list: ['qx:shorts:library:list', 'nothing'],
      thumb: ['qx:shorts:library:thumb', 'payload'],
      hide: ['qx:shorts:library:hide', 'payload'],
      reveal: ['qx:shorts:library:reveal', 'payload'],
      relink: ['qx:shorts:library:relink', 'payload'],
      scan: ['qx:shorts:library:scan', 'nothing'],
      add: ['qx:shorts:library:add', 'payload'],
    },
    myStats: {
      get: ['qx:shorts:my-stats:get', 'nothing'],
      refresh: ['qx:shorts:my-stats:refresh', 'empty record'],
    },
    ebook: {
      pdf: ['qx:ebook:pdf', 'payload'],
    },
    carousel: {
      save: ['qx:shorts:carousel:save', 'payload'],
      cancel: ['qx:shorts:carousel:cancel', 'nothing'],
      onProgress: ['qx:shorts:carousel:progress', 'asker'],
    },
    brandMark: {
      get: ['qx:shorts:brand-mark:get', 'nothing'],
    },
    assets: {
      list: ['qx:shorts:assets:list', 'payload'],
      add: ['qx:shorts:assets:add', 'payload'],
      cropStrip: ['qx:shorts:assets:crop-strip', 'payload'],
      remove: ['qx:shorts:assets:remove', 'payload'],
      listAll: ['qx:shorts:assets:list-all', 'nothing'],
      addAny: ['qx:shorts:assets:add-any', 'nothing'],
      addPaths: ['qx:shorts:assets:add-paths', 'payload'],
      copy: ['qx:shorts:assets:copy', 'payload'],
      fromProjects: ['qx:shorts:assets:from-projects', 'payload'],
      takeVoice: ['qx:shorts:assets:take-voice', 'payload'],
      showUsed: ['qx:shorts:assets:show-used', 'payload'],
      onProgress: ['qx:shorts:assets:progress', 'asker'],
    },
    fonts: {
      list: ['qx:shorts:fonts:list', 'nothing'],
      add: ['qx:shorts:fonts:add', 'nothing'],
      remove: ['qx:shorts:fonts:remove', 'payload'],
      catalog: ['qx:shorts:fonts:catalog', 'nothing'],
      install: ['qx:shorts:fonts:install', 'payload'],
    },
    captions: {
      export: ['qx:shorts:captions:export', 'payload'],
      readFile: ['qx:shorts:captions:read-file', 'nothing'],
    },
    templates: {
      list: ['qx:shorts:templates:list', 'nothing'],
      save: ['qx:shorts:templates:save', 'payload'],
      remove: ['qx:shorts:templates:remove', 'payload'],
      rename: ['qx:shorts:templates:rename', 'payload'],
      duplicate: ['qx:shorts:templates:duplicate', 'payload'],
      touch: ['qx:shorts:templates:touch', 'payload'],
    },
    design: {
      supported: ['qx:shorts:design:supported', 'nothing'],
      fromReference: ['qx:shorts:design:reference', 'payload'],
    },
    keep: {
      get: ['qx:shorts:keep:get', 'nothing'],
      setLook: ['qx:shorts:keep:set-look', 'payload'],
      addTextStyle: ['qx:shorts:keep:add-text-style', 'payload'],
      removeTextStyle: ['qx:shorts:keep:remove-text-style', 'payload'],
      addStyle: ['qx:shorts:keep:add-style', 'payload'],
      removeStyle: ['qx:shorts:keep:remove-style', 'payload'],
      setProjectTags: ['qx:shorts:keep:set-project-tags', 'payload'],
      addFavoriteColor: ['qx:shorts:keep:add-favorite-color', 'payload'],
      removeFavoriteColor: ['qx:shorts:keep:remove-favorite-color', 'payload'],
      getSpot: ['qx:shorts:keep:get-spot', 'payload'],
      setSpot: ['qx:shorts:keep:set-spot', 'payload'],
    },
    sources: {
      location: ['qx:shorts:sources:location', 'nothing'],
      openFolder: ['qx:shorts:sources:open-folder', 'nothing'],
      summary: ['qx:shorts:sources:summary', 'nothing'],
      list: ['qx:shorts:sources:list', 'payload'],
      clean: ['qx:shorts:sources:clean', 'payload'],
    },
    dictionary: {
      list: ['qx:shorts:dictionary:list', 'nothing'],
      add: ['qx:shorts:dictionary:add', 'payload'],
      remove: ['qx:shorts:dictionary:remove', 'payload'],
    },
    channel: {
      insights: ['qx:shorts:channel:insights', 'payload'],
      plan: ['qx:shorts:channel:plan', 'payload'],
      onPart: ['qx:shorts:channel:part', 'asker'],
      plans: {
        list: ['qx:shorts:channel:plans:list', 'nothing'],
        remove: ['qx:shorts:channel:plans:remove', 'payload'],
        note: ['qx:shorts:channel:plans:note', 'payload'],
        made: ['qx:shorts:channel:plans:made', 'payload'],
      },
    },
    channelWatch: {
      get: ['qx:shorts:channel-watch:get', 'nothing'],
      add: ['qx:shorts:channel-watch:add', 'payload'],
      remove: ['qx:shorts:channel-watch:remove', 'payload'],
      seen: ['qx:shorts:channel-watch:seen', 'payload'],
      auto: ['qx:shorts:channel-watch:auto', 'payload'],
      onState: ['qx:shorts:channel-watch:state', 'all windows'],
    },
    autoDraft: {
      get: ['qx:shorts:auto-draft:get', 'nothing'],
      take: ['qx:shorts:auto-draft:take', 'payload'],
      finish: ['qx:shorts:auto-draft:finish', 'payload'],
      download: ['qx:shorts:auto-draft:download', 'payload'],
      transcribe: ['qx:shorts:auto-draft:transcribe', 'payload'],
      recommend: ['qx:shorts:auto-draft:recommend', 'payload'],
      viewed: ['qx:shorts:auto-draft:viewed', 'payload'],
      runs: ['qx:shorts:auto-draft:runs', 'nothing'],
      runNow: ['qx:shorts:auto-draft:run-now', 'nothing'],
      onState: ['qx:shorts:auto-draft:state', 'all windows'],
      onWindowHidden: ['qx:shorts:auto-draft:window-hidden', 'main window'],
    },
    draftPublish: {
      take: ['qx:shorts:draft-publish:take', 'payload'],
      done: ['qx:shorts:draft-publish:done', 'payload'],
      list: ['qx:shorts:draft-publish:list', 'nothing'],
    },
    discover: {
      popular: ['qx:shorts:discover:popular', 'payload'],
      search: ['qx:shorts:discover:search', 'payload'],
      channels: ['qx:shorts:discover:channels', 'payload'],
      thumb: ['qx:shorts:discover:thumb', 'payload'],
      open: ['qx:shorts:discover:open', 'payload'],
      saved: {
        list: ['qx:shorts:discover:saved:list', 'nothing'],
        put: ['qx:shorts:discover:saved:put', 'payload'],
        remove: ['qx:shorts:discover:saved:remove', 'payload'],
        note: ['qx:shorts:discover:saved:note', 'payload'],
      },
    },
    tts: {
      speak: ['qx:shorts:tts:speak', 'payload'],
      read: ['qx:shorts:tts:read', 'payload'],
      voices: ['qx:shorts:tts:voices', 'payload'],
      sample: ['qx:shorts:tts:sample', 'payload'],
      stitch: ['qx:shorts:tts:stitch', 'payload'],
      keep: ['qx:shorts:tts:keep', 'payload'],
    },
    precisionAlign: {
      getState: ['qx:shorts:precision-align:get-state', 'nothing'],
      download: ['qx:shorts:precision-align:download', 'nothing'],
      cancelDownload: ['qx:shorts:precision-align:cancel-download', 'nothing'],
      deleteModel: ['qx:shorts:precision-align:delete-model', 'nothing'],
      align: ['qx:shorts:precision-align:align', 'payload'],
      cancel: ['qx:shorts:precision-align:cancel', 'nothing'],
      onState: ['qx:shorts:precision-align:state', 'all windows'],
    },
    stock: {
      status: ['qx:shorts:stock:status', 'nothing'],
      search: ['qx:shorts:stock:search', 'payload'],
      fetch: ['qx:shorts:stock:fetch', 'payload'],
      cancel: ['qx:shorts:stock:cancel', 'nothing'],
      open: ['qx:shorts:stock:open', 'payload'],
      onProgress: ['qx:shorts:stock:progress', 'asker'],
    },
    scratch: {
      read: ['qx:shorts:scratch:read', 'payload'],
      plan: ['qx:shorts:scratch:plan', 'payload'],
      asset: ['qx:shorts:scratch:asset', 'payload'],
      voice: ['qx:shorts:scratch:voice', 'payload'],
      build: ['qx:shorts:scratch:build', 'payload'],
      buildCancel: ['qx:shorts:scratch:build-cancel', 'payload'],
      run: ['qx:shorts:scratch:run', 'payload'],
      resume: ['qx:shorts:scratch:resume', 'payload'],
      runs: ['qx:shorts:scratch:runs', 'nothing'],
      made: ['qx:shorts:scratch:made', 'payload'],
      stop: ['qx:shorts:scratch:stop', 'payload'],
      scenes: ['qx:shorts:scratch:scenes', 'payload'],
      seed: ['qx:shorts:scratch:seed', 'payload'],
      swap: ['qx:shorts:scratch:swap', 'payload'],
      swapLanded: ['qx:shorts:scratch:swap-landed', 'payload'],
      swapStop: ['qx:shorts:scratch:swap-stop', 'payload'],
      onProgress: ['qx:shorts:scratch:progress', 'asker'],
      onRunProgress: ['qx:shorts:scratch:run-progress', 'all windows'],
      onSwapProgress: ['qx:shorts:scratch:swap-progress', 'asker'],
    },
    ai: {
      features: ['qx:shorts:ai:features', 'nothing'],
      create: ['qx:shorts:ai:create', 'payload'],
      poll: ['qx:shorts:ai:poll', 'payload'],
      cancel: ['qx:shorts:ai:cancel', 'payload'],
      voice: ['qx:shorts:ai:voice', 'payload'],
      share: ['qx:shorts:ai:share', 'payload'],
      onProgress: ['qx:shorts:ai:progress', 'asker'],
    },
    share: {
      features: ['qx:shorts:share:features', 'nothing'],
      create: ['qx:shorts:share:create', 'payload'],
      cancel: ['qx:shorts:share:cancel', 'nothing'],
      list: ['qx:shorts:share:list', 'nothing'],
      update: ['qx:shorts:share:update', 'payload'],
      stop: ['qx:shorts:share:stop', 'payload'],
      comments: ['qx:shorts:share:comments', 'payload'],
      deleteComment: ['qx:shorts:share:delete-comment', 'payload'],
      markRead: ['qx:shorts:share:read', 'payload'],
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

const ROWS = rowsOf(BRIDGE);

export const REQUEST_CHANNELS = ROWS.filter((row) => !isPushRow(row)).map(
  ([channel]) => channel,
) as RequestChannel[];

export const PUSHES = new Map(ROWS.filter(isPushRow)) as ReadonlyMap<PushChannel, PushTarget>;
