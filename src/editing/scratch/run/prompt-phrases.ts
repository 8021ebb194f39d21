// Fixed parts of the prompts for pictures and videos. They are short, because they share 500 characters with the
// scene's own description.
import type { ScratchLook } from '#shared/scratch/plan.ts';

export const LOOK_PHRASES: Record<ScratchLook, string> = {
  photo: 'Candid photo, natural light, true colours.',
  cartoon: 'Flat 2D cartoon, clean bold outlines, soft bright colours, expressive faces.',
  clay: 'Handmade clay stop-motion set, visible fingerprints, soft studio light.',
};

export const PHRASES = {
  /** The photo look for all scenes that may show a product. */
  productPhoto: 'Real smartphone photo, soft daylight, true materials.',
  styleTail: 'Vertical 9:16, no text or watermark.',
  singleTail: 'One single vertical 9:16 scene, subject in the middle, no panels, text or watermark.',
  screen: 'Any phone or monitor is turned away, its screen unseen.',
  reference: 'Same characters, clothes and drawing style as the reference picture.',
  pictureHead: 'An everyday moment:',
  problemOpener: 'Show the trouble itself, no product or brand.',
  plainHead: 'Close shot:',
  wideHead: 'Wide shot with the whole setting:',
  plainTail: 'One clear subject, tidy background.',
  wideTail: 'People and things at their real size.',
  phone: 'A phone, if seen, shows only its back.',
  place: 'At the very place of the reference photo, unchanged',
  productSceneHead: 'The exact product of the reference photos, shape, colour and logo unchanged:',
  featureHead: 'Close-up of the product of the reference photo at work, showing one feature by what happens.',
  featureTail: "No text, labels, numbers or arrows with words; only the product's own logo.",
  benefit: 'Make this result visible without writing it:',
  videoTail: 'Slow steady camera, natural motion, objects keep their shape, no text, nobody speaks.',
  problemVideoTail:
    'Gentle handheld camera, small honest reactions, no product, screen or text, nobody speaks.',
  genericSubject: 'a person in an everyday setting, natural expression',
} as const;

/** Finds descriptions of app screens. A drawn screen would show an app that doesn't exist, in unreadable letters. */
export const FLAGGED_KOREAN =
  /^(?:앱|어플|애플리케이션|화면|스크린샷|스크린|캡처|버튼|메뉴|아이콘|로고|알림창?|팝업|대시보드|그래프|차트|인터페이스|글자|문구|텍스트|UI|QR)(?:[은는이가을를의에도와과]|으?로|에서|에는)?$/i;
export const FLAGGED_ENGLISH =
  /\b(?:apps?|applications?|screens?|screenshots?|displays?|interfaces?|UI|UX|dashboards?|buttons?|menus?|icons?|logos?|notifications?|pop-?ups?|charts?|graphs?|text|QR codes?|mock-?ups?)\b/gi;
/** Finds the app's name at the end, as in "… of Ledgerly". */
export const TRAILING_NAME = /\s(?:of|with|on|at|to|in)(?: the)? [A-Z]\w*\s*$/;
/** Leftovers of a clause that only described the screen. */
export const REJECTED_REST =
  /\b(?:showing|shows|displaying|close-?up|zoom|tapping|scrolling|swiping)\b|\b(?:a|an|the|of|with|on|at|to|in|and)$/i;
