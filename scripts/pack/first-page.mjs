// Writes a page next to the launcher that lists what a Linux machine needs. Users must be able to read it before the
// first start.
import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';

const FILE = '읽어 주세요.txt';

const pageOf = ({ productName, displayName, userDataName }, bringsFfmpeg) => `${displayName}

켜는 법
  이 폴더를 원하는 곳에 통째로 옮기고, 「${productName}」 파일을 두 번 누르세요.
  한 번 켜고 나면 앱 목록에도 나와요. 폴더를 옮기면 새 자리에서 한 번 더 켜 주세요.

필요한 프로그램
  - Google Chrome, Chromium 또는 Microsoft Edge: 앱의 창을 띄워요.
    스냅(snap)으로 설치한 Chromium은 앱의 폴더를 읽지 못하니, 우분투에서는 Chrome을 설치해 주세요.
${bringsFfmpeg ? '' : '  - ffmpeg 5.1 이상: 영상을 읽고 만들어요.\n'}  - zenity 또는 kdialog: 파일을 고르는 창이에요.

터미널에서 한 번에 설치하기
  데비안: sudo apt install chromium${bringsFfmpeg ? '' : ' ffmpeg'} zenity
  우분투: sudo apt install${bringsFfmpeg ? '' : ' ffmpeg'} zenity

지우는 법
  이 폴더를 지우면 돼요. 작업과 설정은 홈 폴더의 .config/${userDataName}에 남아요.
`;

export const writeFirstPage = ({ root, bin }, brand) =>
  writeFile(join(root, FILE), pageOf(brand, existsSync(join(bin, 'ffmpeg'))));
