/**
 * Tells from a Korean word's ending how it stands in its sentence. There is no dictionary: particles and endings are
 * few, so a word without one of them is a noun or an adverb that leans on the next word.
 */
import { bareWord, canFollow, splitParticle } from '#shared/particles.ts';
import { FINAL, splitSyllable } from '#shared/syllables.ts';

/**
 * - `clause`: a verb that ends its clause, such as "좋아서", "먹으면" and "합니다".
 * - `adverb`: a word that belongs to the next verb, such as "크게", "온다고", "사려고" and "하는지".
 * - `modifier`: a word that describes the next noun, such as "하는", "작은" and "집의".
 * - `topic`, `subject`, `object` and `case`: a noun with its particle, such as "가격은", "값이", "물을" and "집에서".
 * - `linked`: a noun whose particle joins it to the next noun, such as "소금과".
 * - `bare`: a word without an ending, such as "소비" in "소비 전력" and "케이스" in "케이스 없이".
 */
export type WordRole =
  'clause' | 'adverb' | 'modifier' | 'topic' | 'subject' | 'object' | 'case' | 'linked' | 'bare';

/** The endings that connect a clause to the next one. 까지만, 어머니 and 바구니 only look like one. */
const CONNECTIVE =
  /([가-힣][고면며]|니까|[^까]지만|도록|자마자|다가|거나|더니|느라|든지|[는은인한운던른큰]데도?|[^머구언키미제지토\P{L}]니|[아어여해워려켜쳐져셔가와봐돼서써꺼내줘둬러]야|[아어여해워려켜쳐져셔봐돼줘둬춰써꺼]도|[이니]라)$/u;
/**
 * In "해서" and "먹어서", 서 follows a verb's form in ㅏ or ㅓ, which no consonant closes. After another syllable it ends a
 * noun or a name: 고린도전서, 설명서, 은서. The particles 에서 and 께서 only look like a verb.
 */
const VERB_SEO = /([면고]|[^에께\P{L}])서$/u;
const OPEN_A_OR_EO = /[\u1161\u1162\u1165\u1166\u1167\u116a\u116b\u116f\u1170]\u1109\u1165$/;
const isVerbWithSeo = (word: string) =>
  VERB_SEO.test(word) && (/[면고]서$/.test(word) || OPEN_A_OR_EO.test(word.normalize('NFD')));
/** The endings 면 and 며 follow a vowel or ㄹ, so 짜장면 and 비빔면 are nouns. */
const isNounInMyeon = (word: string) =>
  /[면며]$/.test(word) && ![0, FINAL.ㄹ, undefined].includes(splitSyllable(word.at(-2))?.final);
/** The endings of a whole sentence, since speech is often written down without marks. */
const SENTENCE =
  /(니다|시오|[어아여해워려켜쳐져에예세게네데래구까돼나]요|[봐줘]요|[가-힣][가라거고겨와워]요|거든요|죠|까|[았었했겠있없]다)$/;
/** Nouns that end a clause when a verb describes them: "시작할 때", "헹군 다음". */
const CLAUSE_NOUN = /^(때|날|동안|다음|뒤|후|대신)$/;

/** The endings of adverbs, of reported speech, of purposes and of indirect questions. */
const ADVERB = /([다라냐자려]고|러|[느으]냐[가는를]?|[^에무가]게|[^에]히|[는은인한운른을할될]지[도는를]?)$/;
/** Adverbs that end like a noun with its particle. */
const ADVERB_WORD = /^(별로|그대로|많이|같이|없이|굳이|깊이|높이|일찍이)$/;

/**
 * Words that look like nouns but tell when, where or how something is done. Degrees such as 너무 and 가장 aren't among them,
 * since they lean on the next word more closely.
 */
export const PLAIN_ADVERB =
  /^(바로|다시|먼저|계속|자주|항상|언제나|이미|벌써|아직|방금|금방|당장|미리|직접|그냥|아까|이따가?|잠깐|잠시|조금|약간|모두|전부|따로|서로|혼자|스스로|여기|거기|저기|하루하루)$/;

/** Words that join a sentence to the one before it. They end like verbs, but begin what follows. */
export const OPENING_WORD =
  /^(그(래서|래도|러면|러니까|러니|러나|러다가|러므로|런데|리고|렇지만|럼|다음(?:엔|에는?)?)|근데|하지만|따라서|왜냐하면)$/;

/**
 * Verbs that are clear from their form, as in "놀러 가다" and "눌러 주다". Other words in ㄹ러 are nouns such as 보일러 and
 * 컬러, unless an object or an adverb stands before them or somebody goes or comes for it: "돈을 벌러", "밭 갈러 가요".
 */
const VERB_IN_REO = /([놀팔살빌불눌둘툴흘굴찔질길물]|^[들걸일]|만들)러$/;
const GOES = /^([갔왔].+|[가오][고는려면자세셨].*|[가와][요서]?|[갈올][게까래]?요?|[갑옵]니다|다[니녀].+)$/;
const isNounInReo = (word: string, before: string, after: string) =>
  word.endsWith('러') &&
  splitSyllable(word.at(-2))?.final === FINAL.ㄹ &&
  !VERB_IN_REO.test(word) &&
  !BEFORE_VERB.test(before) &&
  roleOfNoun(before) !== 'object' &&
  !GOES.test(after);

/** Adverbs that end like a verb. */
const LEANING_WORD = /^(드디어|도리어|오히려)$/;

/** Nouns that end like a connected verb. After a subject, an object or another verb, 사고, 보고 and 지면 are verbs. */
const CLAUSE_LIKE_NOUN =
  /^([사보광창최신재경참권선충]고|[라화장냉쫄당표측정전후수지평단국도내외앞뒷옆겉윗밑벽양]면)$/;

/** Verbs before another verb: "열어 보다", "꺼내 쓰다". Some nouns end like them, such as 영어 and 감자. */
export const CONVERB = /[아어여해워춰려켜쳐져러내나자써꺼떠펴와둬놔봐돼셔겨]$/;
/** The same as whole words, and two that are used like particles: "길을 따라", "친구와 함께". */
const SHORT_CONVERB = /^([써꺼켜떠펴쳐져가와해둬놔]|따라|함께)$/;

/** The last syllables of verbs and adjectives that end in a consonant, and hardly ever of nouns. */
const CLOSED_STEMS =
  '같많좋높깊넓얇짧굵밝맑붉싶젊늦찾맞잊찍읽먹씻벗웃닦볶묶섞깎꺾겪잡뽑맡엎쫓받닫믿얻쏟뜯놓넣낳닿쌓끓잃앉얹있없';
/** After a noun, 은 and 을 would be particles. */
const CLOSED_STEM = new RegExp(`(^[작적낮신입남익썩굳검]|[${CLOSED_STEMS}])[은을]$`);
/** A verb before another verb, as 앉아 in "앉아 있다". */
const CLOSED_CONVERB = new RegExp(`[${CLOSED_STEMS}][아어]$`);
/** After a subject, 도 follows a verb: "비가 와도", "십 년이 지나도". */
const VERB_DO = /(와|나|가|타|자|사|서|커|봐|춰)도$/;
/** Verbs that end in a vowel. After a noun, 는 would be a particle. */
const OPEN_STEM = /([하되시]|^[두주보가오서사쉬])는$/;
/** Other endings of verbs and adjectives before a noun, mostly of the past. */
const PAST =
  /[가-힣]([한된던운린친킨른]|(?<=[만힘잠물])든|[하으]신|[아어라러]간|[아어]온|[아어가나려와]오는|짜리|[었았했겠있없]다는|[자라냐]는|[하으되사가보]려는)$/;

/** Short verbs in their polite form: "와 주신 분", "오실 때". */
const POLITE = /^[하주오가보드계][신실]$/;

/** Verbs that describe a noun together with the verb before them: "알려 준 비법", "가 본 식당". */
const HELPING = /^[준본온둔]$/;
/** One syllable in ㅏ or ㅓ, which is always a verb before them: "싸 준", "사 온". */
const SHORT_BEFORE_HELPING = /^[\u1100-\u1112][\u1161\u1165]$/;

/** Words that only verbs, adjectives and adverbs follow. */
const BEFORE_VERB = /^(안|못|잘|더|덜|꼭|가장|제일|너무|매우|아주|훨씬)$/;
/** A noun of one syllable, but no determiner. */
const SHORT_OBJECT = /^[^이그저새헌옛첫내네제한두세몇각매전총본양맨\P{L}]$/u;
/** Nouns of two syllables often end like a particle: 온도, 불만, 도로. */
const SHORT_NOUN = /^[^저나너][도만로]$/;
/** Ends the word before a noun of one syllable, which then has a particle: "한 번도", "넓은 분도", "이번 주만". */
const BEFORE_SHORT = /([은는던인한의]|^(이번|다음|[한두세네몇]))$/;

const ROLES: readonly [RegExp, WordRole][] = [
  [/의$/, 'modifier'],
  [/([와과]|랑)$/, 'linked'],
  [/[은는]$/, 'topic'],
  [/([이가]|께서)$/, 'subject'],
  [/[을를]$/, 'object'],
  [/./, 'case'],
];

/** The role that a noun's particle gives it. */
function roleOfNoun(word: string, before = ''): WordRole {
  if (/[씩쯤]$/.test(word)) return 'case';
  if (SHORT_NOUN.test(word) && !BEFORE_SHORT.test(before)) return 'bare';
  const { stem, particle } = splitParticle(word);
  // In 가을 and 사이 the last letter doesn't fit the one before it, so it isn't a particle.
  if (particle === '들' || !canFollow(stem, particle)) return 'bare';
  return ROLES.find(([ending]) => ending.test(particle))?.[1] ?? 'bare';
}

const endsInConsonant = (word: string) => (splitSyllable(word.at(-1))?.final ?? 0) > 0;

/** Whether a verb is likely to follow, since the word is its subject, its object or an adverb. */
function expectsVerb(before: string): boolean {
  if (BEFORE_VERB.test(before)) return true;
  const role = roleOfNoun(before);
  return role === 'subject' || role === 'object';
}

/** Ends a verb before 자, as in 만나자는 연락 and 돕자는 운동, but hardly ever a noun such as 합격자 and 참가자. */
const STEM_BEFORE_JA = new RegExp(
  `([하되나누키추꾸르들돕${CLOSED_STEMS}]|[아어여]지|[다버드]리|.이|^[가보주두쉬살놀열팔말])자는$`,
);
const isProposal = (word: string, before: string) =>
  STEM_BEFORE_JA.test(word) || BEFORE_VERB.test(before) || roleOfNoun(before) === 'object';

/** 시 only follows a verb's vowel, so 전시는 and 택시는 are nouns. */
const isNounWithNeun = (word: string, before: string) =>
  (/.시는$/.test(word) && endsInConsonant(word.slice(0, -2))) ||
  (/.자는$/.test(word) && !isProposal(word, before));

function isModifier(word: string, before: string): boolean {
  if (CLOSED_STEM.test(word) || OPEN_STEM.test(word) || PAST.test(word) || POLITE.test(word)) return true;
  if (HELPING.test(word))
    return (
      CONVERB.test(before) || SHORT_CONVERB.test(before) || SHORT_BEFORE_HELPING.test(before.normalize('NFD'))
    );
  if (!/[가-힣]는$/.test(word)) return false;
  // "코 고는" and "줄 서는" are verbs with their objects, "내 차는" and "두 개는" nouns.
  const isShortVerb = /^[^때날데수번]는$/.test(word) && SHORT_OBJECT.test(before);
  return isShortVerb || endsInConsonant(word.slice(0, -1)) || expectsVerb(before);
}

/** The role of a word. The words around it help where an ending has two meanings. */
export function roleOf(text: string, textBefore = '', textAfter = ''): WordRole {
  const [word, before, after] = [text, textBefore, textAfter].map((each) =>
    bareWord(each).replace(/["'“”‘’]/g, ''),
  ) as [string, string, string];
  // "오후 4시까지 전 세대": after a particle, 전 means "all".
  const isAll = word === '전' && /(까지|부터|에서?)$/.test(before);
  if (/^(건|걸|게|거)$/.test(word) || (before && /^(전|데)$/.test(word) && !isAll)) return 'case';
  if ((before && CLAUSE_NOUN.test(word)) || (/까$/.test(before) && word === '봐')) return 'clause';
  if (
    LEANING_WORD.test(word) ||
    isNounInReo(word, before, after) ||
    (CLAUSE_LIKE_NOUN.test(word) && !expectsVerb(before) && !SHORT_CONVERB.test(before))
  )
    return 'bare';
  if (OPENING_WORD.test(word) || ADVERB.test(word) || ADVERB_WORD.test(word)) return 'adverb';
  if (
    (CONNECTIVE.test(word) && !isNounInMyeon(word)) ||
    isVerbWithSeo(word) ||
    SENTENCE.test(word) ||
    SHORT_CONVERB.test(word)
  )
    return 'clause';
  if (CLOSED_CONVERB.test(word) || (VERB_DO.test(word) && roleOfNoun(before) === 'subject')) return 'clause';
  // "10분짜리 강의라" gives a reason.
  if (/..라$/.test(word) && isModifier(before, '')) return 'clause';
  if (isNounWithNeun(word, before)) return 'topic';
  if (isModifier(word, before)) return 'modifier';
  const role = roleOfNoun(word, before);
  const isConverb = role === 'bare' && CONVERB.test(word) && (/[에로]$/.test(before) || expectsVerb(before));
  return isConverb ? 'clause' : role;
}
