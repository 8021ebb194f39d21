// Tells what a spoken Korean sentence does for its neighbours: whether it stands alone, asks, explains or concludes.
// The expressions expect a text without notes.
import { roleOf } from '#captions/korean-words.ts';
import { endsSentence, tidy } from '../script/speech.ts';
import { GOES_ON } from '../script/speech-words.ts';

const matches = (pattern: RegExp) => (text: string) => pattern.test(text);

/**
 * Notes of a subtitle file about who speaks or what is heard, as in "(질문자)", "(청중) 웃음" and "- 어, 맞아". A dash begins
 * another speaker's words.
 */
const NOTE = /[([][^)\]]{1,12}[)\]](?: ?(?:웃음|박수)(?=\s|$))?|(?:^|\s)[-–](?=\s)/g;
export const withoutNotes = (text: string) => tidy(text.replace(NOTE, ' '));

/** Asks only for agreement, which ends a thought: "그렇죠?" */
export const asksAgreement = matches(
  /(?:^|\s)(?:그[죠지]|그렇[죠지]|맞[죠지]|알았[죠지어]요?|알겠[죠지어]요?|(?:아시|이해하시)겠[죠지어]요?)[.?…]*$/,
);
/**
 * Asks only those who sit in the room, to keep them listening. A viewer doesn't know what is meant: "기억나죠?", "거 아니야?",
 * "일어나요, 안 일어나요?", and statements whose last word the room has to say: "이게 뭐다?"
 */
export const asksTheRoom = matches(
  /(?:[가-힣](?:죠|지요)|잖아요?|거 ?아[니닙]\S*|지 않\S+|다|있\S*,? 없\S*|([가-힣]{2,}),? (?:\S+ ){0,3}안? ?\1)[?？]["'”’)]*$/,
);
/** Answers himself what he has asked, or leaves a choice open: "이런 사람이 뭐다, 부자다", "된다 안된다". */
export const answersHimself = matches(
  /(?:^|\s)(?:뭐|무엇이?|누구|어디)[다지](?=[\s,])|([가-힣]{2,}),? 안 ?\1["'”’.]*$/,
);
/** The speaker looks for a word. */
export const hesitates = matches(
  /(?:아무|어떤|그|이|저|전혀|무슨),|(\S{2,}[을를]) (?:\S+ )?\1(?=\s)|…|\.{2}|[가-힣]\.[가-힣]|뭐랄까|뭐라고 할까/,
);
const ASKS =
  /[?？]["'”’)]*$|(?:(?<!니)까요?|[습입합됩갑십집줍봅]니까|나요|[인은한된던건운른간]가요|느냐|[하되]냐)[.…]*$|궁금(?:합니다|해요|했습니다|해서요?)[.…]*$|(?:알고|듣고|여쭙고|여쭤보고|묻고) 싶습니다[.…]*$|고민입니다[.…]*$/;
/** Questions that were written down without their mark: "저분이 뭐라고 했어요." */
const ASKS_UNMARKED =
  /(?:^|\s)(?:뭐라고|뭐가|뭐를|뭘|무엇\S*|어떻게|왜|누가|어디\S*|언제|얼마나?)(?:\s\S+){1,2}(?:[았었했]어요|까|나|냐)[.…]*$|(?:^|\s)(?:(?:뭐|무엇|누구|어디|언제|얼마)(?:이?[에예]요|이?[죠지냐]|입니까|일까요?)|어때요?|어떻습니까|어떨까요?)[.…]*$|[는은인한운른던]지 (?:아세요|아십니까|아시나요|알아요)[.…]*$/;
/** Asks for more than yes or no. */
export const asksWhat = matches(
  /(?:^|\s)(?:왜|어떻게|어떤|어떨|어때|무엇|무슨|뭐|뭘|얼마|언제|어디|누가|누구|몇)/,
);
/** 나다 and its compounds only end like a question: "냄새가 나요", "화가 일어나요", "수업이 끝나요". */
const ARISES = /(?:(?:^|\s)|[가-힣][어아러]|[끝만떠혼빛각화])나요[.…]*$/;
export const arises = (text: string) => ARISES.test(text) && !asksWhat(text);
export const isQuestion = (text: string) =>
  (ASKS.test(text) || ASKS_UNMARKED.test(text)) && !asksAgreement(text) && !arises(text);
/** Somebody asks an expert for advice. */
const REQUESTS =
  /궁금|여쭙|여쭤|질문(?:이|을|도)? ?(?:있|드|하[고려]|[합했])|질문입니다|조언[을도]? ?(?:부탁|구[하합해]|[주듣])|고민입니다|(?:알려|말씀해|가르쳐) ?주시면|(?:알고|듣고|묻고) ?싶|어떻게 (?:\S+ ){0,3}[한될할는]지|(?:[을될할]까요|나요|되겠습니까)[?.]*$/;
export const requestsAdvice = (text: string) => REQUESTS.test(text) && !arises(text);

/** Asks a guest politely, who then tells something new: "처음에 어떻게 시작하셨어요?" */
export const asksGuest = matches(/(?:(?<!아)세요|셨어요|셨나요|시나요|십니까|신가요)\?$/);

/** Somebody is quoted, and the quotation began before this sentence or goes on behind it. */
export const isInQuote = (text: string) => (text.match(/["“”]/g)?.length ?? 0) % 2 === 1;
/** Familiar speech has endings of its own. */
const FAMILIAR_END = /(?:[이거]야|거여|잖아|거지|[가-힣]다|[돼해]라|하자)$/;
/** These endings lead on to another clause, even where the one who wrote the speech down has put a full stop. */
const LEADS_ON =
  /(?:[^다라냐자려]고|(?<![라화측방장표전정반])면요?|면서|[는은인한던]데|지만은?|[어아해여]서|으며|도록|다가|[든던는]지|니까|때문에요?|아니라|[은는을를의먼])["'”’]?[.,…]*$/;
export const isFinished = (text: string) =>
  !LEADS_ON.test(text) &&
  !(isInQuote(text) && !/["”]\S*$/.test(text)) &&
  (endsSentence(text) || FAMILIAR_END.test(text));
/** A full stop alone proves no sentence: people also put it behind a noun or a torn clause. */
export const endsWithVerb = (text: string) =>
  !/[가-힣]/.test(text) || /[다요죠까야어아여해돼지네라냐자니]["'”’]?[.?!…]*$/.test(text);

/** Greetings and thanks say nothing to a viewer. */
export const isCourtesy = matches(
  /^(?:(?:네|자|어|여러분)[, ]+)*(?:안녕하|반갑습|감사합|고맙습)|(?:감사|고맙습|부탁드립)(?:합)?니다[.!]*$|구독|댓글\S* (?:\S+ ){0,3}(?:남[겨기]|달아|써|적어|알려)|(?:다음|이번|오늘) ?(?:시간|영상|주|편|강의)[은에]|여기까지/,
);
/** Speaks for a sponsor. */
export const advertises = matches(
  /광고|협찬|(?:지원|제공)을? ?받|할인 ?코드|더보기|(?:문의|예약|신청)[은는]? .*(?:주세요|하세요|됩니다)|(?:링크|번호)로/,
);

/** Leaves the subject before it, but is understood alone: "그런데 제가 후회하는 점도 있어요." */
export const turnsAway = matches(/^(?:그런데|근데|그럼|그러면)(?=[\s,])/);
const NAMES_NEXT = /^(?:(?:자|네),? )?(?:마지막으로|먼저|우선|다음은|다음으로|이번에는|이번엔)(?=[\s,])/;
/** Only a noun after words that lead to it: "네, 그리고 코골이.", "그다음에 투자." */
const HEADING =
  /^(?:(?:자|네|아|어|음|그리고|그럼|그 ?다음(?:에|은|으로)?|다음(?:은|으로)?|먼저|이제|일단|우선|다시 돌아와서)[, ]+)+([가-힣A-Za-z]{2,}(?: [가-힣A-Za-z]{2,})?)[.]?$/;
/** "보증금 얘기요", "통장 얘기부터 할게요" */
const TELLS_OF =
  /(?:얘기|이야기|소식|질문|순서)(?:요|부터|[를도은는]|입니다|이?[에예]요)?(?: \S+)?(?: (?:할게요|할까요|해 ?볼게요|볼게요|하겠습니다|보겠습니다|드릴게요|드리겠습니다))?[.?]?$/;
const MOST_HEADING_CHARS = 22;
/** Names the next subject: "마지막으로 비용입니다." */
export function announces(text: string): boolean {
  const heading = text.match(HEADING)?.[1];
  return (
    NAMES_NEXT.test(text) ||
    (!!heading && !endsSentence(heading) && !/[다요죠까]$/.test(heading)) ||
    (text.length <= MOST_HEADING_CHARS && TELLS_OF.test(text))
  );
}
const ANSWERS =
  /^(?:마찬가지|반대로|아니면|그랬|네|예|응|음|아니[,요.]|아뇨|아니에요|왜[?,. ]|없[죠지습]|있[죠지습]|안 ?그러|즉|다시 ?말|그냥|어쨌든|아무튼|하여튼|대신|\S{1,5}[죠지][?.]|무슨 ?말)/;
/** Continues or answers what was said before. */
export const goesOn = (text: string) => !turnsAway(text) && (GOES_ON.test(text) || ANSWERS.test(text));

/** Contains a word that points to something outside of the sentence. There is only one world: "이 세상". */
export const points = matches(
  /(?:^|\s)(?!이 세상)(?:[그이저](?:런(?:[거건걸]\S*)?|렇\S*|래\S*|러[면니는고]\S*|로부터|녀\S*|게|걸|건|것\S*|거\S*|분\S*|들\S*|중\S*|날\S*|다음\S*)?|[얘걔쟤](?:네|들)?(?:[는가를도랑의]|한테\S*)?|[여거저]기\S*|[이그저]쪽\S*|[그이]때\S*|이럴|그럴|그(?:[의는가를도]|에게\S*)|마찬가지\S*)(?=[\s,.?]|$)/,
);
/** Speaks to or of a single person whom a stranger doesn't know. */
export const meansSomebody = matches(
  /(?:^|\s)(?:자기|본인|당신|질문자|넌|[너니네]|누가|[이그저]분)(?:는|은|가|이|를|을|의|도|만|한테|에게|께서)?(?=\s)/,
);
export const meansMe = matches(
  /(?:^|(?<!고)\s)(?:난|전|나|저|내|제|우리|저희)(?:는|은|가|를|을|의|도|한테|에게)?(?=\s)/,
);
/** Tells what happened once, or what the speaker only guesses. */
export const tellsEvent = matches(
  /(?:[했였렀었았갔왔봤됐렸졌켰냈](?:어요|습니다|다|지요|죠)|나 ?봐요?|[고러]는? (?:그[래러]\S*|[했하]\S+|거[예에]요)|[것거] 같아요?|싶었\S+|겠[죠지]\S*)[.!]*$/,
);

/** What one of the first words points to was said before. */
const FIRST_WORDS = 3;
export const pointsBack = (text: string) => points(text.split(' ').slice(0, FIRST_WORDS).join(' '));

/** Gives the reason of what was said before, or says it again: "그만큼 어렵다는 거예요." */
export const explains = matches(
  /(?:거든요|니까요|때문이[에예]요|때문입니다|[다란라]는? ?(?:거|이? ?말이)[가-힣]{1,2}|단 ?말이[가-힣]{1,2})[.,…]*$/,
);
/** Only the reason of what was said before: "준비가 되어 있기 때문이에요." */
export const givesReason = matches(/(?:때문이?[에예]요|때문입니다|니까요)[.,…]*$/);
/** Prepares what comes next: "제가 어제 거기 갔는데요." */
export const prepares = matches(
  /(?:거든요|[는은인한던] ?데요|니까요|[고서구면은는]요|(?:달라|냐|자)는 거[예에]요)[.,?…]*$/,
);
/** Only introduces something, of which the speaker then tells: "칠십이 법칙이라는 게 있어요". */
export const introduces = matches(
  /(?:(?<!\s수)[이가게]|[은는인한]데) (?:하나 |또 |꽤 |많이 )?(?:있|계)\S*[.]?$/,
);
/** Draws the conclusion of what was said before. */
export const sumsUp = matches(/^(?:그래서|그러니까?|그러므로|결국|따라서)(?=[\s,])/);
/** Advises, or says what something really is. Viewers stay for that. */
export const concludes = matches(
  /(?:세요|[돼되]요|됩니다|말이[에예]요|[이거][에예]요|거야|겁니다|[해마]라)[.!]*$|(?:아니라|는 건|는 것은) .*(?:[에예]요|입니다)[.!]*$/,
);
/** The talk turns here: against what was expected, or to the reason. */
export const surprises = matches(
  /^(?:그런데|근데|하지만|그렇지만|오히려|사실은?|알고 ?보니|막상)(?=[\s,])|(?:[이가]|게) 아니(?:라|고|에요|야)|왜냐|때문이/,
);

/** These verbs need something before them: "될 때는 엄마가 …" */
const JOINING_VERB = /^(?:[되하]는|[될된할]|[됐했]던|달라는)$/;
/** What is shown or told? "안 보여 주는 집은 …" */
const TELLING_VERB = /^(?:[안못] )?(?:보여|알려|말해|들려|가르쳐) ?[주준줄]/;
/** "프리랜서인데" tells who somebody is. */
const IS_NOUN = /..(?:인데|이면|이라서?|이니까)$/;
/** Under, above or beside what? "밑에 있는 게 예금 금리예요" */
const PLACE = /^(?:밑|위|옆|앞|뒤|중간|가운데)(?:에|에서|에는|으로|쪽\S*)?$/;
/** What everybody does or feels for himself needs nobody and nothing before it: "앉아 있으면 허리가 아파요". */
export const OWN_DEED =
  /^(?:앉|서 ?있|누[우워]|걷|걸[어으]|뛰|자[고면]|잠들|일어[나서]|넘어[지져]|살[면다아]|놀|웃|울|늙|쉬|죽|태어|얻어 ?먹|굶|추[우워]|더[우워]|배고[프파]|피곤|힘들|아[프파]|졸[리려]|외로)/;
/**
 * Begins with a verb whose object stood before it, or counts on from something: "해서 다섯 개가 …", "두 번째 이치를 …".
 */
export function beginsTorn(text: string, nouns: ReadonlySet<string>): boolean {
  const [first = ''] = text.split(' ');
  const [verb = ''] = text.replace(/^[안못] /, '').split(' ');
  const isBareVerb =
    !IS_NOUN.test(verb) &&
    !OWN_DEED.test(text) &&
    (roleOf(verb) === 'clause' || /[아어여해워려켜쳐져]야지$/.test(verb)) &&
    ![...nouns].some((noun) => verb.startsWith(noun));
  return (
    isBareVerb ||
    JOINING_VERB.test(first) ||
    TELLING_VERB.test(text) ||
    PLACE.test(first) ||
    /^(?:(?:[두세네]|다섯) ?번째|[첫둘셋넷]째[ ,])/.test(text)
  );
}
