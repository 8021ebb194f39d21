// Which fonts the catalogue offers, and the package that each is read from. `font-catalog.mjs` makes the table.

/** Describes a package. `pattern` matches its static font files, and captures the weight as a number or a word. */
const from = (pkg, ref, pattern) => ({ pkg, ref, pattern });
/**
 * Reads the weight from the digits after the underscore: `700Bold/GothicA1_700Bold.ttf` gives 700.
 * The file may lie in a folder or at the top of the package. Only letters may stand between the
 * digits and the ending, so a name such as `Lato_700Bold_Italic.ttf` doesn't match and an italic
 * can't take the place of the upright file of that weight. The pattern accepts only weights of one
 * digit and two zeros. It spans the whole path, and `sourcesOf` relies on that when it takes the
 * matched text as the path to read.
 */
const google = (name, ref) =>
  from(`@expo-google-fonts/${name}`, ref, /^(?:.*\/)?[^/]*_(\d00)[A-Za-z]+\.ttf$/);
/** Packages of WOFF2 files. A Korean file contains the Latin letters, too. */
const web = (name, ref, subset = 'korean') =>
  from(`@fontsource/${name}`, ref, new RegExp(`^files/${name}-${subset}-(\\d00)-normal\\.woff2$`));
/**
 * These file names carry the weight as a word: with the folder `dist/public/static`,
 * `Pretendard-ExtraBold.otf` gives `ExtraBold`, which `weightOf` turns into 800. A word that
 * `WEIGHTS` doesn't know gives no usable weight, so a package with a new spelling needs an entry
 * or a replacement there. `\w` matches neither a slash nor a hyphen, so files in deeper folders
 * and names with a second hyphen are left out. The folder becomes part of the regular expression
 * as it stands, so a character with a special meaning there, such as a plus sign, would have to be
 * escaped.
 */
const otf = (pkg, ref, folder) => from(pkg, ref, new RegExp(`^${folder}/\\w+-(\\w+)\\.otf$`));
/**
 * One package holds several families, so the name selects the files of one of them. For
 * `Galmuri11`, the file `Galmuri11-Bold.ttf` gives `Bold`, while `Galmuri11.ttf` captures nothing,
 * and `weightOf` then falls back to the regular weight. No other suffix is accepted, so
 * `Galmuri11-Condensed.ttf` isn't taken for a weight of `Galmuri11`; it needs a row of its own
 * with the longer name. The rows share one version, so a change of it here moves them all
 * together.
 */
const galmuri = (name) => from('galmuri', '2.40.3', new RegExp(`^dist/${name}(?:-(Bold))?\\.ttf$`));

/**
 * Rows of id, label, category and package. The last value is the weight that the id without a suffix means, if that
 * isn't bold.
 */
export const HANGUL = [
  ['bagelfatone', '베이글 팻 원', 'display', google('bagel-fat-one', '0.4.0')],
  ['blackhansans', '검은고딕', 'sans', google('black-han-sans', '0.4.1')],
  ['dohyeon', '도현체', 'sans', google('do-hyeon', '0.4.1')],
  ['gaegu', '개구체', 'hand', google('gaegu', '0.4.1')],
  ['gothica1', '고딕 A1', 'sans', google('gothic-a1', '0.4.1')],
  ['gowunbatang', '고운바탕', 'serif', google('gowun-batang', '0.4.1'), 400],
  ['gugi', '구기체', 'display', web('gugi', '5.3.0')],
  ['hahmlet', '함렡', 'serif', web('hahmlet', '5.3.0')],
  ['ibmplexsanskr', 'IBM 플렉스 산스', 'sans', web('ibm-plex-sans-kr', '5.3.0')],
  ['jua', '주아체', 'display', google('jua', '0.4.1')],
  ['nanumbrushscript', '나눔손글씨 붓', 'hand', web('nanum-brush-script', '5.3.0')],
  ['nanumgothic', '나눔고딕', 'sans', web('nanum-gothic', '5.3.0')],
  ['nanumgothiccoding', '나눔고딕 코딩', 'code', web('nanum-gothic-coding', '5.3.0')],
  ['nanummyeongjo', '나눔명조', 'serif', google('nanum-myeongjo', '0.4.1'), 800],
  ['nanumpenscript', '나눔손글씨 펜', 'hand', google('nanum-pen-script', '0.4.0')],
  ['poorstory', '푸어 스토리', 'hand', web('poor-story', '5.3.0')],
  ['sunflower', '해바라기', 'sans', web('sunflower', '5.3.1')],
];

/** Rows of id, label and package. Each font is offered in a single weight. */
export const LATIN = [
  ['roboto', 'Roboto', google('roboto', '0.4.3')],
  ['opensans', 'Open Sans', google('open-sans', '0.4.2')],
  ['googlesans', 'Google Sans', google('google-sans', '0.4.2')],
  ['inter', 'Inter', google('inter', '0.4.2')],
  ['poppins', 'Poppins', google('poppins', '0.4.1')],
  ['lato', 'Lato', google('lato', '0.4.1')],
  ['robotocondensed', 'Roboto Condensed', google('roboto-condensed', '0.4.2')],
  ['arimo', 'Arimo', google('arimo', '0.4.3')],
  ['oswald', 'Oswald', google('oswald', '0.4.2')],
  ['dmsans', 'DM Sans', google('dm-sans', '0.4.2')],
  ['playfairdisplay', 'Playfair Display', google('playfair-display', '0.4.2')],
  ['robotoslab', 'Roboto Slab', google('roboto-slab', '0.4.2')],
  ['ubuntu', 'Ubuntu', google('ubuntu', '0.4.1')],
  ['kanit', 'Kanit', google('kanit', '0.4.1')],
  ['archivoblack', 'Archivo Black', google('archivo-black', '0.4.1')],
  ['worksans', 'Work Sans', google('work-sans', '0.4.2')],
  ['lora', 'Lora', google('lora', '0.4.2')],
  ['plusjakartasans', 'Plus Jakarta Sans', google('plus-jakarta-sans', '0.4.2')],
  ['bebasneue', 'Bebas Neue', google('bebas-neue', '0.4.1')],
  ['ptsans', 'PT Sans', google('pt-sans', '0.4.1')],
  ['archivo', 'Archivo', google('archivo', '0.4.2')],
  ['barlow', 'Barlow', google('barlow', '0.4.1')],
  ['bricolagegrotesque', 'Bricolage Grotesque', google('bricolage-grotesque', '0.4.1')],
  ['prompt', 'Prompt', google('prompt', '0.4.1')],
  ['ibmplexsans', 'IBM Plex Sans', google('ibm-plex-sans', '0.4.1')],
  ['jost', 'Jost', google('jost', '0.4.2')],
  ['blackopsone', 'Black Ops One', web('black-ops-one', '5.3.0', 'latin')],
  ['karla', 'Karla', google('karla', '0.4.2')],
  ['firasans', 'Fira Sans', google('fira-sans', '0.4.1')],
  ['sharetech', 'Share Tech', web('share-tech', '5.3.0', 'latin')],
  ['librebaskerville', 'Libre Baskerville', google('libre-baskerville', '0.4.3')],
  ['titilliumweb', 'Titillium Web', google('titillium-web', '0.4.1')],
  ['heebo', 'Heebo', google('heebo', '0.4.2')],
  ['googlesansflex', 'Google Sans Flex', google('google-sans-flex', '0.4.5')],
  ['ptserif', 'PT Serif', google('pt-serif', '0.4.1')],
  ['dancingscript', 'Dancing Script', google('dancing-script', '0.4.2')],
  ['intertight', 'Inter Tight', google('inter-tight', '0.4.2')],
  ['fjallaone', 'Fjalla One', web('fjalla-one', '5.3.0', 'latin')],
  ['barlowcondensed', 'Barlow Condensed', google('barlow-condensed', '0.4.1')],
  ['instrumentserif', 'Instrument Serif', google('instrument-serif', '0.4.1')],
  ['anton', 'Anton', google('anton', '0.4.2')],
  ['ebgaramond', 'EB Garamond', google('eb-garamond', '0.4.3')],
  ['lobstertwo', 'Lobster Two', web('lobster-two', '5.3.0', 'latin')],
  ['cairo', 'Cairo', google('cairo', '0.4.2')],
  ['fraunces', 'Fraunces', google('fraunces', '0.4.1')],
  ['sora', 'Sora', google('sora', '0.4.2')],
  ['mukta', 'Mukta', web('mukta', '5.3.0', 'latin')],
  ['schibstedgrotesk', 'Schibsted Grotesk', google('schibsted-grotesk', '0.4.2')],
  ['changaone', 'Changa One', web('changa-one', '5.2.8', 'latin')],
  ['lexend', 'Lexend', google('lexend', '0.4.1')],
  ['robotoflex', 'Roboto Flex', google('roboto-flex', '0.4.1')],
  ['urbanist', 'Urbanist', google('urbanist', '0.4.2')],
  ['dmserifdisplay', 'DM Serif Display', google('dm-serif-display', '0.4.2')],
  ['alfaslabone', 'Alfa Slab One', google('alfa-slab-one', '0.4.1')],
  ['hindsiliguri', 'Hind Siliguri', google('hind-siliguri', '0.4.1')],
  ['geist', 'Geist', google('geist', '0.4.2')],
];

/** More rows like those of `HANGUL`. If a font has several weights, every row names its weight. */
export const MORE_HANGUL = [
  ['notosanskr', '본고딕', 'sans', google('noto-sans-kr', '0.4.3')],
  ['notoserifkr', '본명조', 'serif', google('noto-serif-kr', '0.4.3')],
  ['pretendard', '프리텐다드', 'sans', otf('pretendard', '1.3.9', 'dist/public/static')],
  ['pretendardgov', '프리텐다드 GOV', 'sans', otf('pretendard-gov', '1.3.9', 'dist/public/static')],
  ['suit', '수트', 'sans', otf('@sun-typeface/suit', '2.0.5', 'fonts/static/otf')],
  ['wantedsans', '원티드 산스', 'sans', otf('wanted-sans', '1.0.3', 'fonts/otf')],
  ['spoqahansans', '스포카 한 산스', 'sans', otf('spoqa-han-sans', '3.3.0', 'Subset/SpoqaHanSansNeo')],
  ['galmuri7', '갈무리 7', 'code', galmuri('Galmuri7')],
  ['galmuri9', '갈무리 9', 'code', galmuri('Galmuri9')],
  ['galmuri11', '갈무리 11', 'code', galmuri('Galmuri11')],
  ['galmuri14', '갈무리 14', 'code', galmuri('Galmuri14')],
  ['galmuri11condensed', '갈무리 11 좁게', 'code', galmuri('Galmuri11-Condensed')],
  ['galmurimono7', '갈무리 모노 7', 'code', galmuri('GalmuriMono7')],
  ['galmurimono9', '갈무리 모노 9', 'code', galmuri('GalmuriMono9')],
  ['galmurimono11', '갈무리 모노 11', 'code', galmuri('GalmuriMono11')],
];

/** The weights that are most useful for captions. They are listed before the others. */
export const FIRST_WEIGHTS = `
  gothica1medium gothica1semibold gothica1black ibmplexsanskrmedium ibmplexsanskrsemibold nanumgothicextrabold
  sunflowermedium notosanskrbold notosanskrmedium notosanskrblack notoserifkrbold notoserifkrmedium
  notoserifkrsemibold notoserifkrblack pretendardmedium pretendardsemibold pretendardextrabold pretendardgovbold
  pretendardgovmedium pretendardgovsemibold pretendardgovextrabold`
  .trim()
  .split(/\s+/);

/** Fonts for translated captions, as rows of id, label, language and package. */
export const TRANSLATIONS = [
  ['notosansarabic', '번역 · 아랍어', 'ar', google('noto-sans-arabic', '0.4.3')],
  ['notosanshebrew', '번역 · 히브리어', 'he', google('noto-sans-hebrew', '0.4.1')],
  ['notosansdevanagari', '번역 · 힌디어', 'hi', google('noto-sans-devanagari', '0.4.1')],
  ['notosansthai', '번역 · 타이어', 'th', google('noto-sans-thai', '0.4.2')],
  ['notosansjp', '번역 · 일본어', 'ja', google('noto-sans-jp', '0.4.3')],
  ['notosanssc', '번역 · 중국어 간체', 'zh-Hans', google('noto-sans-sc', '0.4.3')],
  ['notosanstc', '번역 · 중국어 번체', 'zh-Hant', google('noto-sans-tc', '0.4.3')],
];
