// Words that don't change what a request asks for.
import { anyOf, words } from './word-list.ts';

const THE_CLIP = words`
  (이|요|지금|현재) (동?영상|클립|쇼츠|숏츠|비디오), 동?영상, 클립, 쇼츠, 숏츠, 비디오, 이거, 이것, 요거
  (이번|이) 건
  (this |whole |entire )?(video|clip), whole thing, everything, it's, its?, them, they, they're
`;
const ALL_OF_IT = words`
  전체적으로, 전반적으로, 전체, 전부, 모두, 모든, 둘 다, 같이, 함께, 싹 다, 싹, 몽땅, 죄다, 모조리, 싸그리
  통째로, 통으로, 일괄적?, 한꺼번에
  all, any, both, entirely, completely, overall
`;
const A_LITTLE = words`
  조금씩, 조금, 쪼금, 쪼끔, 조끔, 쬐끔, [쬐쪼쫌조][금끔], 쫌, 좀, 쪼매, 약간, 살짝, 살살, 다소
  한 (단계|칸|번|치수|사이즈)
  some, just, only, bit, little, slightly, tad, touch, somewhat, kinda
`;
const A_LOT = words`
  (지금|아까|전|원래|생각|이전)보다, 이것보다, 더욱, 더, 많이, 훨씬, 훨, 아주, 엄청, 매우, 확실히, 확, 팍팍
  팍, 완전히, 완전, 아예, 너무너무, 너무, 넘, 한참, 굉장히, 몹시, 무척, 되게, 진짜, 정말, 꽤, 왕창, 대폭, 무지
  겁나, (?<![가-힣])(개|핵|졸라|존나)(?=§), 제법, 상당히, 한층, 한결
  lot, much, way, really, very, so, even, more
`;
const ROUGHLY = words`일 ?듯, (편|느낌)이?(?=[라에야네다]), 정도, 쯤, 가량, 만큼, about, around`;
const HOW = words`
  뭉텅, 휙, 쭉, 쓱, 슥, 쑥, 훅, 쏙, 착, 툭, 톡, 뿅, 홱, 후딱, 냉큼, 대충, 대강, 과감하게, 과감히, 제대로
  마음껏, 맘껏, 적절히, 알맞게, 예쁘장하게, 알아서, 자동으로, 적당히, 적당하게, 시원시원하게, 깔끔하게, 깔끔히
  시원하게, 자연스럽게
`;
const WHEN = words`
  잠깐만?, 잠시만?, 금방, 곧장, 바로, 이따가?, 지금, 일단, 우선, 먼저, 이제, 이번엔, 이번에는, 다시, 도로
  얼른, 어서, 당장, 그리고, 그 다음에?, 그담에?, (?<=[한준] ?)(다음|담|뒤|후)에?, 다음으로, 마지막으로, 또한
  추가로
  now, again, then, and, also, too
`;
const TALK = words`
  사실, 아참, 그냥, 걍, 꼭, 딱, 그럼, 그러면, 그래서, 근데, 그런데, 있잖아, 오케이, 아무래도, 역시, 솔직히
  차라리, 이왕, 아 맞다, 저기, (핸드|휴대|스마트)?폰(에서|으로), 모바일(에서|로)
  hey, hi, ok, okay
`;
const SHORT_TALK = words`
  다, 또, 야, 아, 어, 음, 참, 자, 네, 넵, 넹, 옙, 님, 저, 응, 한, 제, 내, 나, 난, 전, 저는, 우리, 저희
`;
const COURTESY = words`
  안녕(하세요)?, 선생님, 번거롭겠지만, 부탁인데, 얘(야|들아), 여보(게|세요)?, (죄송|미안)(한데|하지만)
  감사(합|하|해|드리|드립|드려)?, 고맙, 고마워, 땡큐, 제발, 마저, 혹시, 가능하면, 되도록, 가급적, 이왕이면
  웬만하면, 괜찮으시?면, 부탁(드립니다|드려|드릴|합니다|할|해)?, 바랍니다, 바람, 바래요?, 바라[요며], 급해요?
  급함, 급합니다, 요망, 플리즈, 가능(할|한|하|해|합)?
  please, pls, plz, kindly, thanks, thank, possible
`;
/** Verbs that only say that something should change. */
const DO_IT = words`
  기능, 만들어, 만들, 바꿔, 바꾸, 바꿀, 변경, 수정, 조절, 조정, 설정, 적용, 처리, 진행, 맞춰, 고쳐, 해결, 편집
  시켜, 시키, 요청, 원[해합], 버전, 상태로, 낫겠, 나을 (것|거|듯), 나오게, 나오도록, 나왔으면, 나와, 나오
  나옵, 필요가? ?있, 지 그래, (?<![가-힣])(걸로|건데|달라), [했됐줬](으면|음(?= [좋해하])), (?<=§)됐
  make, set, change, turn, get, have, do, go, ahead, bring, adjust
`;
const LET_US_GO = words`가자, 가죠, 가요, 가 ?[보볼주], 가는 게, 갈[게래], 갑[시니]다, 고고`;
const ENGLISH_GRAMMAR = words`
  can, could, would, will, you, u, i, i'd, we, me, us, let's, lets, want, wanna, need, needs, like, to, the, a
  an, my, our, is, are, be, should, of, for, from, in, by, at, with
`;

/** Words for an inexact amount. */
export const DEGREE = anyOf(A_LITTLE, A_LOT);
export const IDLE = anyOf(
  THE_CLIP,
  ALL_OF_IT,
  DEGREE,
  ROUGHLY,
  HOW,
  WHEN,
  TALK,
  COURTESY,
  DO_IT,
  words`(?<![가-힣])(${LET_US_GO}|${SHORT_TALK}(?![가-힣]))`,
  ENGLISH_GRAMMAR,
);
