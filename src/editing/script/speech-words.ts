// Word lists that the editor's rules use, by the language of the speech.

type ByLanguage<Value> = Readonly<Record<string, Value>>;
const words = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/).filter(Boolean));

/**
 * Sounds that people make while they think. They must match whole words in lower case, without punctuation. Those that also
 * answer a question aren't among them: "mm-hmm", うん.
 */
export const FILLERS: ByLanguage<RegExp> = {
  ko: /^(?:[음흠엄]+|으+음*|어+음*|에+)$/,
  en: /^(?:u+m+|u+h+|e+r+m*|h+m+)$/,
  ja: /^(?:え+ー*っ?と|えー+|あのー+|うー+ん*)$/,
  zh: /^(?:嗯+|呃+|额+|唔+)$/,
};

/** Words that don't tell what a text is about. */
export const STOP_WORDS: ByLanguage<ReadonlySet<string>> = {
  ko: words(`
    그 이 저 그것 이것 저것 그거 이거 저거 여기 거기 저기 그리고 그래서 그러니까 그러면 그럼 근데 그런데 하지만 그냥
    이제 좀 막 뭐 진짜 약간 아 네 예 자 또 다 더 안 못 잘 제가 저는 저희 우리 우리가 여러분 되게 너무 정말 이런 그런
    저런 이렇게 그렇게 어떻게 있는 있어요 있습니다 하는 하고 해서 것 거 수 때 때문에 사실 일단 아니 막상`),
  en: words(`
    a an the and or but so if then than to of in on at for from with by as is are was were be been being am do does
    did have has had it its this that these those there here i you he she we they me him her us them my your his our
    their not no yes just like really very well okay ok can could will would what which who when how all about know`),
};

/** Stop words without which a sentence says the opposite. */
export const NEGATIONS = words('안 못 not no');

/** Nouns that point to somebody, something or some time, or that fit any talk. They name no subject. */
export const VAGUE_NOUNS = words(`
  자기 본인 자신 당신 누구 서로 상대 질문자 사람들 분들 여러분들 모두 각자 남들 무엇 하나 둘이 자체 지금 그때 이때 옛날 요즘 매일 하루
  어디 언제 얼마 아무 아무것 누군가 작년 올해 내년 평소 보통 문제 필요 상태 경우 정도 가운데 대부분 절반 말씀 질문 대답 답변 얘기 이유 방법 시작 다음 결과 해결 이해 의미
  내용 모습 입장 관점 측면 상관 관계 하기 되기 살기 번째`);

/** Korean words that deny or forbid what their line names. */
export const DENIED =
  /(?:^| )[안못] |없[어는이습다고]|않[아는습고을]|아니[에어라고다]|아닙|마세요|마십|말고|사양|금지|삼가/;

/** Words with which Korean speakers start a sentence before they get to the point. */
export const OPENERS = words(`
  자 네 예 아 어 음 뭐 이제 근데 그런데 그래서 그러니까 그니까 그리고 그러면 그럼 아니 일단 사실 여러분 안녕하세요 이렇게`);

/** First words of a sentence that continues the one before it. */
export const GOES_ON =
  /^(?:그(?:러|래|런|렇|리고|건|게|거|때|분|사람|럼|중)|근데|왜냐|예를|[첫두세네] ?번째(?=[는로,])|[첫둘셋넷]째|이런|이렇게|이걸|또|물론|and|but|so|because)/i;

/** Words that make people stop scrolling. */
export const STRONG_WORDS =
  /절대|무조건|반드시|꼭|충격|최악|최고|비밀|진실|실수|후회|망하|망했|위험|공짜|무료|대박|처음으로|유일|이유|방법|비결|핵심|never|always|secret|mistake|worst|best|truth/i;
