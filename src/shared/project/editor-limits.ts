// Limits that several parts of the editor share. Lengths are in seconds unless the name says otherwise.

// Captions
export const MIN_CAPTION_SECONDS = 0.3;
/** The shortest gap between lines that has room for a caption of the user's own. */
export const MIN_CAPTION_ROOM_SECONDS = 0.5;
/** The most hand-timed lines in a clip. */
export const MAX_HAND_CAPTIONS = 200;
export const MAX_CAPTION_CHARS = 300;
export const MAX_WORD_CHARS = 60;

// Titles and texts, in characters
export const MAX_TITLE_LINE_CHARS = { line1: 60, line2: 60, line3: 64 } as const;
export const MAX_OUTRO_CHARS = 80;
export const MAX_BRAND_CHARS = 40;
export const MAX_FONT_NAME_CHARS = 64;
/** The most words that a clip can emphasise. */
export const MAX_EMPHASIS_WORDS = 10;

// Cuts
/** The largest difference between another camera's clock and the source's. */
export const MAX_ANGLE_OFFSET_SECONDS = 86_400;
/**
 * Two cameras are synchronised when the best match of their sound lies this many standard deviations above the other
 * matches.
 */
export const MIN_CONFIDENCE = 8;
export const MAX_TRACK_ROWS = 20_000;

// Sound
export const MAX_SFX = 60;
export const MAX_NARRATION_LINES = 100;
export const MAX_NARRATION_LINE_SECONDS = 60;

// Reviews and plans
export const MAX_PICK_REASON_CHARS = 300;
export const MAX_PLAN_CHARS = 500;
export const MAX_PLAN_CHAPTERS = 40;
export const MAX_CHAPTER_TITLE_CHARS = 60;
/** Video sites accept the chapters of a description only when it has at least this many, each of this length. */
export const MIN_CHAPTERS = 3;
export const MIN_CHAPTER_SECONDS = 10;

// Layers
export const MIN_LAYER_SECONDS = 0.3;
export const NEW_LAYER_SECONDS = 3;
export const LAYER_SNAP_PX = 8;
export const ALIGN_SNAP_PX = 3;

// Timeline
export const SNAP_MERGE_SECONDS = 0.05;
export const MIN_ZOOM_PX_PER_SECOND = 4;
export const MAX_ZOOM_PX_PER_SECOND = 400;

// Steps for framing with the keyboard: percent per press, and zoom per press
export const FRAMING_STEP = 2;
export const FRAMING_BIG_STEP = 10;
export const FRAMING_ZOOM_STEP = 0.1;

// Undo, save and safety
export const HISTORY_WINDOW_MS = 800;
export const HISTORY_LIMIT = 200;
export const SAVE_DELAY_MS = 800;

/** How much a new background picture is darkened, 0 to 1. White text is readable on most photos then. */
export const PICTURE_DIM = 0.3;

// Captions and sound effects, as the editor offers them and the film draws them
export const MIN_CAPTION_LINE_CHARS = 6;
export const MAX_CAPTION_LINE_CHARS = 30;
/** The largest caption scale, including the enlargement on wide frames. */
export const MAX_CAPTION_SCALE = 2.5;
export const MAX_CAPTION_OUTLINE = 8;
export const MIN_SFX_VOLUME = 0.1;
export const MAX_SFX_VOLUME = 2;
