import { expect, test } from 'vitest';
import { parseSayText } from './parse-say-text.ts';

/**
 * Each line has a request and the expected steps with their arguments. `?` is a clause that can't be read. Trims begin
 * with their edge. Brackets hold the choices that the user is asked to make first.
 */
const REQUESTS = `
앞 3초 자르고 자막 크게 해줘 => start 3, caption-size up
앞 2초 필요없어요 잘라주세요 => start 2
뒤에 5초 필요업서 => end 5
앞3초자르고자막크게해줘 => start 3, caption-size up
자막 좀 더 키워주실 수 있을까요? => caption-size up
폰으로 보니까 자막이 너무 작아서 안 보여요 => caption-size up
자막 크기 올려줘 => caption-size up
자막 최대한 작게 해줘 => caption-size min
자막 잘 보이게 키워줘 => caption-size up
자막 크게 해줘 잘 안 보여 => caption-size up
자막 좀 키워주면 안 돼? => caption-size up
자막 빼지 말고 작게 해줘 => caption-size down
자막은 그대로 두고 제목만 키워줘 => title-size up
제목은 크게 자막은 작게 => title-size up, caption-size down
자막하고 제목 키워줘 => caption-size up, title-size up
제목 크기 최대로 해줘 => title-size max
위에 글씨 좀 작게 => title-size down
자막이 얼굴 가려요 좀 내려주세요 => caption-move down
자막이 너무 아래에 있어 => caption-move up
자막 크게 해서 맨 위에 놔줘 => caption-size up, caption-move up
아래 자막 크게 => caption-size up
자막 안 보이게 해주세요 => caption-show off
자막이 안 보여요 켜주세요 => caption-show on
자막 노란색으로 크게 => caption-size up, ? decor
정적 흐르는 부분 빼줘 => pause-cut
자막 2배로 키워줘 => ? amount
자막 배경 없애줘 => ?
영어 자막 넣어줘 => ?
이 자막 지워줘 => ?
텍스트 추가해줘 => ?
글자 추가하고 크게 => ?, ?
자막 크기는 그대로 두고 위로만 올려줘 => caption-move up
자막이 너무 길어서 줄여줘 => ?
자막 배경이 너무 진해서 없애줘 => ?
자막 빼지 마 => ? not
자막 빼면 안 돼 => ? not
자막 키울 필요 없어 => ? not
자막 어떻게 키워? => ? how
자막 크게 한 거 취소 => ? undo
방금 한거 다시 돌려놔 => ? undo
자막 크게 하면 제목이 가려져 => ?
자막 빼고 다 지워줘 => ? split
자막 빼고 제목만 크게 => ? split, ? split
자막 위로 올리고 아래로 내려줘 => ?, ?
자막 크게 해줘 아니 작게 => ? not
자막 크게 해줘. 첫 줄만 => ?
자막 한 줄로 줄여줘 => ?
자막에서 "음" 지워줘 => ?
제목 "자막 빼지 마"로 해줘 => title-set 자막 빼지 마
제목을 돈 버는 방법으로 바꿔줘 => title-set 돈 버는 방법 (돈 버는 방법?)
제목을 먹고 자고 놀기로 바꾸고 자막 크게 => title-set 먹고 자고 놀기 (먹고 자고 놀기?), caption-size up
제목: 서울 맛집 TOP 3 => title-set 서울 맛집 TOP 3
제목 바꿔줘 : 우리집 김치 담그는 날 => title-set 우리집 김치 담그는 날
'더 좋은 걸'로 제목 바꿔줘 => title-set 더 좋은 걸
제목에서 사과를 바나나로 바꿔줘 => title-replace 사과 바나나
제목에서 사과 대신 배로 => title-replace 사과 배
제목에 사과 대신 배를 넣어줘 => title-replace 사과 배
제목에 강아지 대신 고양이로 => title-replace 강아지 고양이
제목에 있는 여름 말고 겨울로 => title-replace 여름 겨울
제목 좀 월급 관리법으로 바꿔줄래 => title-set 월급 관리법 (월급 관리법?)
제목이요 우리 캠핑 첫날로 바꿔주세요 => title-set 우리 캠핑 첫날 (우리 캠핑 첫날?)
제목을 연한 라벤더로 바꿔줘 => title-set 연한 라벤더 (연한 라벤더?)
제목 다시 초보 운전으로 바꿔 => title-set 다시 초보 운전 (초보 운전? 다시 초보 운전?)
제목을 "사투리"로 바꿔줘 => title-set 사투리
제목에서 '진짜' 빼줘 => title-replace 진짜
제목을 더 재밌는 걸로 바꿔줘 => ?
제목 빨간색으로 바꿔줘 => ?
제목 폰트를 주아로 바꿔줘 => ?
썸네일 제목을 안녕으로 바꿔줘 => ?
제목 크게 하고 자막 아래로 해줘 => title-size up, caption-move down
처음 삼 초 잘라줘 => start 3
뒤에 1분 30초 날려줘 => end 90
앞뒤 2초씩 잘라줘 => start 2, end 2
앞 3초, 뒤 2초 잘라줘 => start 3, end 2
앞 3초 지루하니까 잘라줘 => start 3
앞 30초 빼고 다 잘라줘 => start 30 keep
앞 10초 남기고 뒤는 다 지워 => start 10 keep
앞 반 초 잘라 => start 0.5
앞 0.3초 잘라 => ? short
10초부터 20초까지 잘라줘 => ?
30초로 줄여줘 => ?
3초 뒤 잘라줘 => ?
앞에서 3초 지점 잘라줘 => ?
3초 지점부터 시작하게 해줘 => start 3
시작 부분이 너무 길어 2초 잘라줘 => start 2
첫 3초만 살리고 다 버려줘 => start 3 keep
앞 3초 소리 빼줘 => ?
앞 3초는 살려줘 => ?
앞 3초 자르고 앞 5초 잘라 => ?, ?
1.5배속 => speed 1.5
더 빠르게 해줘 1.5배로 => speed 1.5
얼굴에 확대해줘 1.5배로 => ?
확대하고 2배로 => ?, ? split
스티커 1.5배로 => ?
2배 느리게 => speed 0.5
영상이 너무 느려요 => speed 1.25
원래 속도로 돌려줘 => speed 1
3배속으로 해줘 => ?
영상 반으로 줄여줘 => ?
배경음악이 너무 커서 목소리가 안 들려요 => bgm-volume down
음악이 너무 커요 소리 좀 줄여줘 => bgm-volume down
BGM 두 배로 키워 => bgm-volume up 2
음악 2배 줄여줘 => ?
음악 넣고 소리는 작게 해줘 => bgm-add small
잔잔한 피아노 음악 깔아줘 => bgm-add normal
슬픈 음악 깔아줘 => ?
음악 줄이고 목소리 키워줘 => bgm-volume down, source-volume up
음악 줄이고 그만큼 목소리 키워 => ? split, ? split
음악 줄이고 영상 키워줘 => bgm-volume down, ?
말할 때만 음악 줄여줘 => ?
목소리가 음악에 묻혀서 줄여줘 => ?
볼륨 반으로 줄여 => source-volume down 0.5
소리 3배로 키워 => ?
원본 음악 줄여줘 => source-volume down music
원본 음악 키워줘 => ?
효과음이랑 음악 줄여줘 => bgm-volume down, sfx-volume down
바람 소리가 심한데 좀 잡아줘 => noise
잡음 제거 꺼줘 => ?
말 안 하는 부분 잘라줘 => pause-cut
1초 넘는 공백만 잘라줘 => ? amount
어... 음... 이런 거 다 잘라줘 => filler-cut
추임새랑 무음 다 빼줘 => filler-cut, pause-cut
오른쪽으로 270도 회전 => source-rotate ccw
반시계 방향으로 회전 => source-rotate ccw
180도 돌려줘 => source-rotate flip
90도 돌려줘 => source-rotate side (cw? flip? ccw?)
왼쪽으로 조금 돌려줘 => ?
오른쪽으로 90도 돌리고 좌우 반전해줘 => source-rotate cw, source-rotate mirror
글씨가 거꾸로 보여요 좌우 바꿔주세요 => source-rotate mirror
화면이 거꾸로 나와요 => source-rotate upside (flip? mirror?)
45도 돌려줘 => ?
거꾸로 재생해줘 => ?
고양이 사진이랑 강아지 사진 넣어줘 => image-add 고양이, ? more
앞 3초 자르고 화면 밝게 => start 3, ?
안녕하세요! 자막 좀 키워주세요. 감사합니다 => caption-size up
자막이 너무 작고 음악은 너무 커 => caption-size up, bgm-volume down
Cut the first three seconds and make the subtitles smaller => start 3, caption-size down
trim 5 sec off the end => end 5
I'd like bigger captions => caption-size up
turn the music down and the voice up => bgm-volume down, source-volume up
change the title to Best Day Ever => title-set Best Day Ever (Best Day Ever?)
change the title to something catchier => ?
make the sound effects twice as loud => sfx-volume up 2
don't remove the captions => ? not
how do I add music? => ? how
자막 =>
자막빼고다지워줘 =>
소리가 작게 나와요 => source-volume up
자막이 위에 있어 => ?
빠르게 하니까 어색해 => ?
자막 키워줬어? => ? how
잡음 있는 부분 잘라줘 => ?
뒤에 깔리는 노래 좀 줄여 => bgm-volume down
${'음'.repeat(60)} 저런 => ?
`;
const NAMES: Record<string, string> = { unknown: '?', 'trim-edge': '' };

// The request with the long hum checks that no pattern backtracks endlessly.
test.each(REQUESTS.trim().split('\n'))('%s', (row) => {
  const [request = '', steps] = row.split(/ => ?/);
  const read = parseSayText(request).map(({ intent, args, ask }) => {
    const asked = ask ? ` (${ask.choices.map(({ value }) => `${value}?`).join(' ')})` : '';
    return [NAMES[intent] ?? intent, ...Object.values(args)].join(' ').trim() + asked;
  });
  expect(read.join(', ')).toBe(steps);
});
