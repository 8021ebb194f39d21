/*
 * Runs made-up Korean talks through the choice of scenes, titles and cuts, and compares the
 * results with the words expected. scenesOf gives each line of a talk times from its length,
 * builds a session from them and returns what each scene begins with, ends with and is called.
 * titlesOf looks at one sentence and what follows it, and keeps just the headlines that are sure
 * enough. Other tests call the phrase, title, cut and sentence functions directly, the last two
 * with lines that hold parts of several sentences.
 */
import { expect, test } from 'vitest';
import { transcriptFromLines } from '../script/transcript-tools.ts';
import { spokenSentences } from '../script/whole-sentences.ts';
import { candidateCuts } from './candidate-cuts.ts';
import { headlinesOf } from './headlines.ts';
import { phrasesOf } from './phrases.ts';
import { rate } from './rated-sentences.ts';
import { sceneTitle } from './scene-title.ts';
import { asksTheRoom } from './sentence-roles.ts';
import { sampleSessionFromText, spokenSpans } from './text-session.ts';

/**
 * A line of 25 characters lasts 4 seconds at this pace, so the lengths of the texts decide how
 * long the scenes are.
 */
const SECONDS_PER_CHAR = 0.16;
const PAUSE_SECONDS = 0.25;

/** Returns the first words, the last words and the title of each scene. A pause follows a line that ends with "/". */
function scenesOf(talk: string, name?: string): string[][] {
  // The clock of the whole talk. Each line moves it on, so the lines must be mapped in order, and
  // its last value is the length of the video.
  let end = 0;
  // The texts begin with a line break, which would otherwise become an empty first line.
  const lines = talk
    .trim()
    .split('\n')
    .map((line) => {
      const text = line.replace(' /', '');
      const start = end + PAUSE_SECONDS;
      end = start + text.length * SECONDS_PER_CHAR;
      const spoken = { text, start, end };
      // The pause is added after the line got its end, so it only delays the next line: 2.25
      // seconds of silence in place of 0.25.
      if (line !== text) end += 2;
      return spoken;
    });
  const session = sampleSessionFromText(transcriptFromLines(lines), end, undefined, name)!;
  return session.candidates.map((scene) => {
    // Keeps the lines that lie wholly inside the scene, with a tenth of a second for rounding. The
    // end in here is that of the line and hides the running clock.
    const said = lines.filter(
      ({ start, end }) => start > scene.startSeconds - 0.1 && end < scene.endSeconds + 0.1,
    );
    return [said[0]!.text, said.at(-1)!.text, scene.title];
  });
}

const VLOG = `
안녕하세요, 여러분. 오늘은 제가 제주도에 왔어요.
제가 혼자 여행을 온 건 이번이 처음인데요.
저는 원래 계획을 정말 꼼꼼하게 세우는 편이에요.
그런데 이번에는 숙소만 예약하고 그냥 왔어요.
이제 제가 오름에 올라가 볼게요.
제가 운동을 안 해서 너무 힘드네요.
와, 여기 진짜 예쁘다.
제가 혼자 여행을 와서 알게 된 게 하나 있어요.
저는 혼자 있으면 외로울 줄 알았어요.
그런데 막상 혼자 걸어 보니까 외로운 게 아니라 조용한 거였어요.
제가 그동안 조용한 시간을 외로움이라고 불렀던 거예요.
그래서 혼자 여행을 망설이는 분이 있다면 하루만 먼저 다녀와 보세요.
오늘 영상은 여기까지예요.
구독과 좋아요 부탁드립니다.`;

const REVIEW = `
안녕하세요, 가전 리뷰하는 민수입니다.
오늘은 제가 세 달 동안 쓴 로봇 청소기를 이야기해 볼게요.
가격은 89만 원이고요, 제가 직접 샀습니다.
먼저 제가 좋았던 점부터 말씀드릴게요.
저는 강아지를 두 마리 키워서 털이 정말 많이 나와요.
예전 청소기는 털이 브러시에 감겨서 제가 매주 가위로 잘랐어요.
이 청소기는 세 달 동안 브러시를 한 번도 자르지 않았습니다.
강아지를 키우는 집이라면 브러시부터 확인하세요.
소음은 어떨까요?
제가 재 보니까 62데시벨이었습니다.
옆방에서 통화를 해도 괜찮은 정도예요.
시청해 주셔서 감사합니다.`;

/**
 * Speaker names and a laugh stand in brackets, as in subtitle files, and each question of the host
 * is followed by a pause. The wanted scene may begin with a question because its answer is in the
 * scene, too.
 */
const INTERVIEW = `
(진행자) 오늘은 빵집을 세 번 망하고 네 번째에 성공하신 김서연 대표님을 모셨습니다.
(김서연) 안녕하세요, 김서연입니다.
(진행자) 첫 번째 빵집은 왜 망했어요? /
(김서연) 제가 빵만 잘 만들면 되는 줄 알았어요.
새벽 세 시에 일어나서 빵을 서른 가지나 만들었거든요. (웃음)
그런데 손님은 매일 같은 빵 세 가지만 사 갔어요.
나머지 빵은 제가 밤마다 버렸어요.
빵집은 빵을 많이 만드는 가게가 아니라 버리는 빵이 없는 가게예요.
(진행자) 그럼 지금은 몇 가지를 만드세요? /
(김서연) 지금은 다섯 가지만 만듭니다.
(진행자) 직원들은 처음에 반대하지 않았어요? /
(김서연) 다들 반대했죠. 제가 직원들한테 버린 빵의 값을 보여 줬어요.
한 달에 4백만 원이었어요.
직원들이 그 숫자를 보고 아무 말도 못 했어요.
직원을 설득하는 건 말이 아니라 숫자예요.
(진행자) 오늘 말씀 감사합니다.`;

test.each([
  [
    'a vlog',
    VLOG,
    [
      '제가 혼자 여행을 와서 알게 된 게 하나 있어요.',
      '그래서 혼자 여행을 망설이는 분이 있다면 하루만 먼저 다녀와 보세요.',
      '혼자 걸어 보니까 외로운 게 아니라 조용한 거였어요',
    ],
  ],
  [
    'a review',
    REVIEW,
    [
      '먼저 제가 좋았던 점부터 말씀드릴게요.',
      '강아지를 키우는 집이라면 브러시부터 확인하세요.',
      '강아지를 키우는 집이라면 브러시부터 확인하세요',
    ],
  ],
  [
    'an interview',
    INTERVIEW,
    [
      '(진행자) 직원들은 처음에 반대하지 않았어요?',
      '직원을 설득하는 건 말이 아니라 숫자예요.',
      '직원을 설득하는 건 말이 아니라 숫자예요',
    ],
  ],
])('%s is cut into whole thoughts, without greetings and open questions', (_, talk, best) => {
  const scenes = scenesOf(talk);
  // The best scene need only be among the results. The loop then holds every scene to the rules
  // for beginnings, ends and titles.
  expect(scenes).toContainEqual(best);
  for (const [first, last, title] of scenes) {
    expect(first).not.toMatch(/안녕하세요/);
    expect(last).not.toMatch(/[?]$|감사합니다|구독/);
    expect(title).not.toMatch(/[()]/);
  }
});

test('a talk offers its second thought, too, where the title of that one tells less', () => {
  const talk = `
화분에 물을 매일 주면 뿌리가 썩어요.
제가 처음에 산 화분은 두 달 만에 다 죽었어요.
잎이 노래져서 물이 모자란 줄 알고 더 줬거든요.
알고 보니 흙 속에 물이 가득 차서 뿌리가 숨을 못 쉰 거예요.
그래서 저는 요즘 손가락으로 흙을 만져 봐요.
화분은 물을 많이 주는 게 아니라 흙이 마를 때 주는 거예요. /
햇빛 얘기도 해 볼게요.
창가에 두면 햇빛이 충분하다고 생각하시죠.
그런데 겨울에는 유리가 차가워서 잎이 얼어요.
저희 어머니는 화분마다 신문지를 덮어 주셨어요.
신문지를 덮은 화분만 봄에 꽃이 피었습니다.
겨울 창가에서는 잎이 얼어요.`;
  // The titles are shorter than what was said: the first leaves out the half that is denied, the
  // second the 그런데 before it. The last words are not compared.
  expect(scenesOf(talk).map(([first, , title]) => [first, title])).toEqual([
    ['화분에 물을 매일 주면 뿌리가 썩어요.', '화분은 흙이 마를 때 주는 거예요'],
    ['햇빛 얘기도 해 볼게요.', '겨울에는 유리가 차가워서 잎이 얼어요'],
  ]);
});

test('questions to those in the room are told from questions that a viewer understands', () => {
  const toTheRoom = [
    '그 사건 기억나죠?',
    '남은 게 뭐다?',
    '지금도 비가 와요 안 와요?',
    '웃으며 말해요, 울면서 말해요?',
  ];
  // The last of these ends in 죠 like the first one above, but has no question mark, without which
  // the pattern doesn't match.
  const toAll = [
    '빵집은 왜 세 번이나 망했을까요?',
    '아이가 밥을 안 먹으면 어떻게 해요?',
    '저는 그날 회사를 그만뒀죠',
  ];
  expect([...toTheRoom, ...toAll].filter(asksTheRoom)).toEqual(toTheRoom);
});

test('a title can be a noun with all that describes it', () => {
  const nouns = new Set(['화', '원인', '아빠', '권리', '아내', '보살님']);
  const titlesIn = (text: string) => phrasesOf(text, nouns).map((phrase) => phrase.text);
  expect(titlesIn('놓아버린다는 것은 화가 일어나는 원인에 대한 문제입니다.')).toContain('화가 일어나는 원인');
  expect(titlesIn('애들에게도 아빠의 권리를 인정해 줘야 돼요')).toContain('아빠의 권리');
  // Torn, or about somebody whom the viewer doesn't know.
  expect(titlesIn('여기 계시는 보살님의 뇌에는')).toEqual([]);
  expect(titlesIn('본인의 아내를 생각하면')).toEqual([]);
});

test('the first sentence, which is heard under the title, is only the title where no other is as good', () => {
  const first = '화분에 물을 매일 주면 뿌리가 썩어요';
  const titleWith = (last: string) =>
    sceneTitle(
      rate(
        [first, '제 화분도 물을 줘서 뿌리가 그랬어요', last].map((text, at) => ({
          text,
          start: 9 * at,
          end: 9 * at + 8,
        })),
      ),
    ).title;
  expect(titleWith('화분은 바람을 좋아합니다')).toBe('화분은 바람을 좋아합니다');
  // 그래서 leans on what was said before, so this sentence can't stand alone and the opening keeps
  // the title.
  expect(titleWith('그래서 다 죽었어요')).toBe(first);
});

test('a noun is no sure title, even if a verb describes it', () => {
  const said = [
    '알람이 울리는 소리가 잘 들려요, 안 들려요?',
    '그러니까 그 소리에 일어나게 돼요.',
    '알람은 그런 거예요.',
  ];
  const scene = rate(said.map((text, at) => ({ text, start: 9 * at, end: 9 * at + 8 })));
  // The first sentence asks the room and the others point back with 그, so only a noun phrase is
  // left, which comes back marked as unsure.
  expect(sceneTitle(scene)).toMatchObject({ title: '알람이 울리는 소리', isSure: false });
});

/** What could stand above a scene with this sentence, if it is understood there for sure. */
const titlesOf = (text: string, next = '', known = ''): string[] =>
  headlinesOf({ text, nouns: new Set(known.split(' ').filter(Boolean)) }, next)
    .filter(({ kind, score }) => kind !== 'names' && score >= 4)
    .map((headline) => headline.text);

// Cases hold the sentence, its title and, if needed, the sentence after it and the known nouns. A
// title may be shorter, as where 그러니까 여러분 falls away, turned into a plain statement, as 바뀌지 않는단
// 말이에요 into 바뀌지 않는다, or completed by the next sentence, as with 떨어진 성적에 대해서.
test.each([
  ['그러니까 여러분 돈이 없으면 거짓말이 늘어요.', '돈이 없으면 거짓말이 늘어요'],
  [
    '커피를 백 번 참는 거보다 통신비를 바꾸는 게 나아요, 네.',
    '커피를 백 번 참는 거보다 통신비를 바꾸는 게 나아요',
  ],
  ['인정받으려고 하기 때문에 스트레스를 받는 거예요.', '스트레스를 받는 이유'],
  ['오래된 습관은 의지로 바뀌지 않는단 말이에요.', '오래된 습관은 의지로 바뀌지 않는다'],
  ['부모는 아이의 친구를 흉보면 안 된다는 거예요.', '부모는 아이의 친구를 흉보면 안 된다'],
  ['좋은 습관이 인생을 바꾼다는 거예요.', '좋은 습관이 인생을 바꾼다'],
  ['환경 을 바꾸는 게 아니라 습관 을 바꾸는 거예요', '환경을 바꾸는 게 아니라 습관을 바꾸는 거예요'],
  ['잠이 안 올 때 어떻게 하냐', '잠이 안 올 때 어떻게 하냐?', '침대에서 나와서 책을 읽으시면 돼요.'],
  ['영수증을 꼭 모아야 하나요?', '영수증을 꼭 모아야 하나요?', '카드로 쓰셨으면 버리셔도 됩니다.'],
  ['새우젓이 돼지고기 냄새를 잡아 줘요.', '새우젓이 돼지고기 냄새를 잡아 줘요'],
  ['피부가 안 좋을수록 바르는 개수를 줄여야 돼요.', '피부가 안 좋을수록 바르는 개수를 줄여야 돼요'],
  ['세무서는 종이가 아니라 통장을 봅니다.', '세무서는 종이가 아니라 통장을 봅니다'],
  [
    '아이는 비싼 장난감이 아니라 바닥에 같이 앉은 아빠를 기억합니다.',
    '아이는 바닥에 같이 앉은 아빠를 기억합니다',
    '',
    '아이',
  ],
  [
    '얇은 노트북은 열이 빠질 데가 없어서 오래 돌리면 속도가 떨어집니다.',
    '얇은 노트북은 오래 돌리면 속도가 떨어집니다',
  ],
  ['목숨이 걸리면 오래된 습관도 고칠 수가 있어요.', '목숨이 걸리면 오래된 습관도 고칠 수가 있어요'],
  ['느린 사람이 오래 하면 빠른 사람을 이겨요.', '느린 사람이 오래 하면 빠른 사람을 이겨요'],
  ['아이가 떼를 쓰는 건 말로 못 하기 때문입니다.', '아이가 떼를 쓰는 건 말로 못 하기 때문입니다', '', '떼'],
  ['밤에 오는 연락은 대부분 급한 일이 아니에요.', '밤에 오는 연락은 대부분 급한 일이 아니에요'],
  [
    '아이들은 부모의 눈치를 봐요.',
    '떨어진 성적에 대해서 아이들은 부모의 눈치를 봐요',
    '떨어진 성적에 대해서.',
  ],
  ['미움을 품고 살면 내 마음이 먼저 병듭니다.', '미움을 품고 살면 내 마음이 먼저 병듭니다'],
  ['24절기를 알면 농사가 쉬워져요.', '24절기를 알면 농사가 쉬워져요'],
  [
    '어른이 하는 행동을 아이가 그대로 보고 배우기 때문에 밥을 먹을 때는 휴대폰을 거실에 두세요.',
    '밥을 먹을 때는 휴대폰을 거실에 두세요',
  ],
  ['덜 말린 수건을 쓰면 얼굴에서 냄새가 나요', '덜 말린 수건을 쓰면 얼굴에서 냄새가 나요'],
  ['앉아 있으면 엉덩이 근육이 잠들어요.', '앉아 있으면 엉덩이 근육이 잠들어요', '', '엉덩이'],
  [
    '아이가 늦게 들어올 때마다 "오늘도 고생했네" 이렇게 말을 먼저 건네면 아이가 마음을 열어요.',
    '말을 먼저 건네면 아이가 마음을 열어요',
  ],
  [
    '엉덩이를 많이 올리는 게 중요한 게 아니라 엉덩이에 힘이 들어오는 게 중요해요.',
    '엉덩이에 힘이 들어오는 게 중요해요',
  ],
])('a title tells plainly what is surely understood: %s', (said, title, next = '', known = '') => {
  // Exactly one headline may pass, so a second sure one fails the case, too.
  expect(titlesOf(said, next, known)).toEqual([title]);
});

// The first text completes the test's name with what a viewer would miss. In some cases only the
// next sentence spoils the title: 아이들은 부모의 눈치를 봐요 becomes part of a title above, but not when 그런데
// 친구 집에서 limits it.
test.each([
  ['who or what is meant', '그게 훨씬 더 비싼 거예요.'],
  ['which illness is meant', '이 무서운 병에는 약이 없습니다.'],
  ['what is decided', '얘기를 길게 하지 말고 결정을 하세요.'],
  ['of what there are so many', '할아버지는 열여덟 개셨어요.'],
  ['what comes of it', '골목마다 오래된 빵집이 하나 있어요.'],
  ['that the speaker takes it back', '술을 마시면 잠이 빨리 와요.', '하지만 새벽에 꼭 깨요.'],
  ['that somebody else thinks so', '아내는 남편의 말을 들어야 한다.', '이렇게 생각하면 싸우게 돼요.'],
  ['that his wife only says so', '아내는 남편이 돈을 숨겼다는 거예요.'],
  ['that people only say so', '술을 마시면 잠이 잘 온다, 맞아요, 빨리 들어요.'],
  ['that it was only half a question', '아이는 채소를 잘 먹어요', '안 먹어요?'],
  ['that he asked which is true', '사장은 직원보다 먼저 출근해야 돼요', '아니면 더 늦게 출근해야 돼요?'],
  ['the answer', '아이는 왜 채소를 안 먹을까요?', '네.'],
  ['what is sent', '매달 같은 날짜에 부모님 통장으로 보내세요.'],
  ['who is switched off by whom', '엄마가 끄면 울고 아이가 끄면 안 울어요.'],
  ['what is cheap', '제일 싼데 손잡이가 긴 걸로 사세요.'],
  ['for what it is a test', '동전을 타이어 홈에 넣어 보세요.', '모자가 보이면 갈 때가 된 겁니다.'],
  ['for what one pays', '보통은 비용이 4만 원 정도 들어요.'],
  ['that a guest only asks for a call', '연수 문의는 아래 번호로 주세요.'],
  ['of which book the verses are', '4절부터 7절까지 한번 천천히 읽어 보세요.'],
  ['at which time', '당시 병사들은 훈련보다 농사를 먼저 배웁니다.'],
  ['under which condition', '그러면 회사가 직원의 월급을 올립니다.'],
  ['what changes', '운동을 하면 한 달 만에도 바뀔 수 있습니다.'],
  ['who stays', '안 나가면 월세를 계산해서 받으세요.'],
  ['in which family', '딸은 생활비를 거의 내지 않습니다.', '그 집에?'],
  ['above what something lies', '위에 있는 게 대출 금리예요.'],
  ['how long something lasts that way', '보통 1주에서 2주, 길면 한 달 정도 갑니다.'],
  ['where it may be so', '아이들은 부모의 눈치를 봐요.', '그런데 친구 집에서.'],
  ['that another sentence began', '버스는 찍으셔도 돼요 근데 그건 아무도 안 찍으세요'],
])('a sentence is no title if it leaves out %s', (_, said, next = '') => {
  expect(titlesOf(said, next)).toEqual([]);
});

// File names with little but camera and version marks give way to the topic of the talk. The last
// one holds a real title, which remains once the bracket, the part behind the bar, the tag and the
// extension are gone and the underscore is a space.
test.each([
  ['', '담배 이야기'],
  ['담배 인터뷰 A캠 0003.mp4', '담배 이야기'],
  ['IMG_2031 최종 수정본.mov', '담배 이야기'],
  ['[상담] 남편_담배 끊게 하는 법 | 하루네 #금연.mp4', '남편 담배 끊게 하는 법'],
])('a scene without a clear sentence is named after what it and the video speak of: %s', (name, title) => {
  const talk = `
담배를 왜 피워요? 몰라요?
네.
그러니까 이 사람은 담배를 그냥 놔두는 거고.
그러면 남편이 그때 뭐라고 했어요?
담배는 그렇게 두고 자기는 남편을 그렇게 보면 되고.
그래서 이런 남편은 그 담배를 그렇게 하는 거예요.`;
  expect(scenesOf(talk, name).map((scene) => scene.at(-1))).toEqual([title]);
});

test('the cut of a scene that begins and ends inside of subtitle lines holds no word of other sentences', () => {
  // Only whole lines have times here, and both lines hold parts of several sentences, so the times
  // of the words have to be worked out from them.
  const transcript = transcriptFromLines([
    { text: '마이크 좀 주세요 네 빵집은 왜 망할까요 손님은 빵 냄새를 맡고 와요', start: 0, end: 7.777 },
    { text: '빵은 저녁에 한 번 더 구우세요 그래서 오늘도 빵을 굽습니다', start: 7.777, end: 17.113 },
  ]);
  const wordAt = (text: string) => transcript.words.find((word) => word.text === text)!;
  const [first, last, next] = ['빵집은', '구우세요', '그래서'].map(wordAt);
  // The start is rounded to hundredths and the end is rounded up, so both can miss the words a
  // little, and the end can reach into 그래서.
  const scene = {
    ...sampleSessionFromText(transcript, 20)!.candidates[0]!,
    startSeconds: Math.round(first!.start * 100) / 100,
    endSeconds: Math.ceil(last!.end * 100) / 100,
  };
  const [cut] = candidateCuts(scene, 20, spokenSpans(scene, transcript));
  // The start may be almost 0.06 seconds late but hardly early, and the end may reach into the
  // next word by less than 0.02 seconds.
  expect(cut!.startSeconds).toBeGreaterThan(first!.start - 0.01);
  expect(cut!.startSeconds).toBeLessThan(first!.start + 0.06);
  expect(cut!.endSeconds).toBeGreaterThan(last!.end - 0.06);
  expect(cut!.endSeconds).toBeLessThan(next!.start + 0.02);
});

test('a sentence that goes on in the next line of a subtitle file, or ends inside of one, is found with its times', () => {
  const { sentences, words } = transcriptFromLines([
    { text: '저는 빵집을 하는데', start: 0, end: 2 },
    { text: '손님이 줄었어요 그런데 빵을', start: 2, end: 4 },
    { text: '줄였더니 늘었어요 그죠', start: 4, end: 6 },
  ]);
  const [first, second, ...others] = spokenSentences(sentences, words);
  expect(first).toMatchObject({ text: '저는 빵집을 하는데 손님이 줄었어요', start: 0 });
  expect(second).toMatchObject({ text: '그런데 빵을 줄였더니 늘었어요 그죠', start: first!.end, end: 6 });
  // Seven of the line's twelve letters come before 그런데, so it starts near 2 + 2 × 7 / 12 = 3.17.
  // One digit of precision allows a difference of 0.05.
  expect(second!.start).toBeCloseTo(3.17, 1);
  expect(others).toEqual([]);

  // The speaker breathes inside of a sentence.
  const breathes = transcriptFromLines([
    { text: '손님이 늘었어요 저는 줄하고', start: 0, end: 2 },
    { text: '의자를 보면 알아요', start: 2.6, end: 4 },
  ]);
  // The gap of 0.6 seconds doesn't split the sentence, because 줄하고 leaves it open.
  expect(spokenSentences(breathes.sentences, breathes.words).map(({ text }) => text)).toEqual([
    '손님이 늘었어요',
    '저는 줄하고 의자를 보면 알아요',
  ]);

  // The user's dictionary can make two words of one.
  const corrected = { ...words[0]!, text: '빵 집은' };
  // Three word entries now face four pieces between spaces, so counting spaces would lead to the
  // wrong word.
  const line = { ...sentences[0]!, text: '빵 집은 망해요 왜요', wordEnd: 2 };
  const given = [corrected, { ...words[1]!, text: '망해요' }, { ...words[2]!, text: '왜요' }];
  expect(spokenSentences([line], given)).toMatchObject([{ text: line.text }]);
});
