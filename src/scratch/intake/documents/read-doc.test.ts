import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deflateRawSync, deflateSync } from 'node:zlib';
import { Document, Header, Packer, Paragraph, Tab, TextRun } from 'docx';
import { PDFDocument } from 'pdf-lib';
import { afterAll, describe, expect, test } from 'vitest';
import { pdfPageCount } from './pdf-pages.ts';
import { readDoc } from './read-doc.ts';

const MIB = 2 ** 20;
const root = mkdtempSync(join(tmpdir(), 'read-doc-'));
afterAll(() => rmSync(root, { recursive: true }));

function read(name: string, content: string | Uint8Array) {
  writeFileSync(join(root, name), content);
  return readDoc(join(root, name));
}

interface ZipEntry {
  name: string;
  content?: string | Buffer;
  /** Size stated in the zip directory. */
  size?: number;
  flags?: number;
}

/** Builds a zip file. An entry without content refers to the data of the entry before it. */
function zipOf(entries: ZipEntry[]): Buffer {
  const [locals, records]: [Buffer[], Buffer[]] = [[], []];
  let [at, next, packedSize] = [0, 0, 0];
  for (const { name, content, size = Buffer.byteLength(content ?? ''), flags = 0 } of entries) {
    if (content !== undefined) {
      const packed = deflateRawSync(content, { level: content.length < MIB ? 0 : 1 });
      const local = Buffer.alloc(30);
      local.writeUInt32LE(0x04034b50);
      locals.push(local, packed);
      [at, next, packedSize] = [next, next + 30 + packed.length, packed.length];
    }
    const record = Buffer.alloc(46);
    const fields = [
      [0, 0x02014b50],
      [8, flags | (8 << 16)],
      [20, packedSize],
      [24, size],
      [28, name.length],
      [42, at],
    ];
    for (const [offset, value] of fields) record.writeUInt32LE(value!, offset);
    records.push(Buffer.concat([record, Buffer.from(name)]));
  }
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(Buffer.concat(records).length, 12);
  end.writeUInt32LE(next, 16);
  return Buffer.concat([...locals, ...records, end]);
}

async function pdfOf(pages: number, useObjectStreams: boolean) {
  const pdf = await PDFDocument.create();
  for (let page = 0; page < pages; page += 1) pdf.addPage();
  return Buffer.from(await pdf.save({ useObjectStreams }));
}

describe('text', () => {
  const TEXT = '똠방각하\r\n뷁 햏';
  test.each([
    ['UTF-8', Buffer.from(TEXT)],
    ['UTF-8 with a mark', Buffer.from(`\ufeff${TEXT}`)],
    ['UTF-16LE', Buffer.from(`\ufeff${TEXT}`, 'utf16le')],
    ['UTF-16BE', Buffer.from(`\ufeff${TEXT}`, 'utf16le').swap16()],
    ['code page 949', Buffer.from('8c63b9e6b0a2c7cf0d0a94ee20c164', 'hex')],
  ])('is the same in %s', async (_name, bytes) => {
    expect(await read('글.TXT', bytes)).toEqual({ ok: true, name: '글.TXT', text: '똠방각하\n뷁 햏' });
  });

  test('is cut after 20,000 characters, but never inside one', async () => {
    const full = '가'.repeat(20_000);
    expect(await read('a.md', full)).toEqual({ ok: true, name: 'a.md', text: full });
    expect(await read('a.md', `${full}나`)).toMatchObject({ text: full, truncated: true });
    expect(await read('a.md', `${full.slice(1)}🍎`)).toMatchObject({ text: full.slice(1), truncated: true });
  });

  test('of subtitles is what is spoken', async () => {
    const cues = [
      'WEBVTT - 제목\n\nNOTE 메모\n\n1\n00:00.000 --> 00:01.000\n<i>밥</i> &amp; {\\an8}국',
      '2\n00:01.000 --> 00:02.000\n밥 &amp; 국\nNOTEBOOK 3 < 4',
    ];
    expect(await read('a.vtt', cues.join('\r\n\r\n'))).toMatchObject({ text: '밥 & 국\nNOTEBOOK 3 < 4' });
  });
});

describe('word processors', () => {
  test('a DOCX gives its paragraphs, without its header', async () => {
    const runs = [
      { text: '사과 & <배>' },
      { children: [new Tab(), '9,900원'] },
      { text: '둘째 줄', break: 1 },
    ];
    const children = [new Paragraph({ children: runs.map((run) => new TextRun(run)) }), new Paragraph('끝')];
    const headers = { default: new Header({ children: [new Paragraph('머리말')] }) };
    const docx = await Packer.toBuffer(new Document({ sections: [{ headers, children }] }));
    expect(await read('a.docx', docx)).toMatchObject({ text: '사과 & <배> 9,900원\n둘째 줄\n끝' });
  });

  test('a text box, which Word writes a second time for old readers, is read once', async () => {
    const box = '<w:txbxContent><w:p><w:r><w:t>상자</w:t></w:r></w:p></w:txbxContent>';
    const either = `<mc:Choice Requires="wps">${box}</mc:Choice><mc:Fallback>${box}</mc:Fallback>`;
    const content = `<w:p><mc:AlternateContent>${either}</mc:AlternateContent><w:r><w:t>글</w:t></w:r></w:p>`;
    const docx = zipOf([{ name: 'word/document.xml', content }]);
    expect(await read('a.docx', docx)).toMatchObject({ text: '상자\n글' });
  });

  test('a long one loses no line where it is read in pieces', async () => {
    const lines = Array.from({ length: 2000 }, (_, n) => `${n}번`);
    const content = lines
      .map((line) => `<w:p><w:r x="${'x'.repeat(200)}"><w:t>${line}</w:t></w:r></w:p>`)
      .join('');
    const docx = zipOf([{ name: 'word/document.xml', content }]);
    expect(await read('a.docx', docx)).toEqual({ ok: true, name: 'a.docx', text: lines.join('\n') });
  });

  test('an HWPX gives its sections by their numbers, and expands no entity of its own', async () => {
    const section = (number: number, text: string) => ({
      name: `Contents/section${number}.xml`,
      content: `<!DOCTYPE x [<!ENTITY own SYSTEM "file:///etc/passwd">]><hp:p><hp:t>${text}</hp:t>밖</hp:p>`,
    });
    const hwpx = zipOf([
      section(10, '열&own;'),
      section(0, '영<hp:lineBreak/>&#x3042;'),
      section(2, '2<hp:fwSpace/>9,900원<hp:deleteBegin/>8,000원<hp:deleteEnd/>'),
    ]);
    expect(await read('a.hwpx', hwpx)).toMatchObject({ text: '영\nあ\n2 9,900원\n열&own;' });
  });
});

describe('a PDF', () => {
  test.each([true, false])('may have 20 pages (object streams: %s)', async (packed) => {
    const pdf = await pdfOf(20, packed);
    expect(await read('a.pdf', pdf)).toEqual({
      ok: true,
      name: 'a.pdf',
      pdf: pdf.toString('base64'),
      pages: 20,
    });
    expect(await read('a.pdf', await pdfOf(21, packed))).toEqual({ ok: false, reason: 'pages' });
  });

  test('is opened only as far as the budget and the time reach', async () => {
    const streamOf = (objects: string) =>
      Buffer.concat([Buffer.from('/ObjStm>>stream\r\n'), deflateSync(objects), Buffer.from('endstream')]);
    const [bomb, page] = [streamOf(' '.repeat(5 * MIB)), streamOf('/Type/Page>>')];
    const unhurried = { ms: Number.POSITIVE_INFINITY };
    expect(await pdfPageCount(Buffer.concat([bomb, bomb, bomb, page]), unhurried)).toBe(1);
    expect(await pdfPageCount(Buffer.concat([bomb, bomb, bomb, bomb, page]), unhurried)).toBe(0);
    expect(await pdfPageCount(page, { ms: -1 })).toBe(-1);
  });
});

describe('what can’t be read ends in a reason', () => {
  const name = 'word/document.xml';
  const content = '<w:t>글</w:t>';
  const sections = (count: number, rest: Partial<ZipEntry>) =>
    Array.from({ length: count }, (_, n) => ({ name: `Contents/section${n + 1}.xml`, ...rest }));

  test.each<[string, string, () => string | Buffer, string]>([
    ['an old Word file', 'a.doc', () => '글', 'type'],
    ['only spaces', 'a.txt', () => ' \n ', 'failed'],
    ['a long text', 'a.txt', () => 'a'.repeat(2 * MIB + 1), 'size'],
    ['no PDF', 'a.pdf', () => 'x%PDF- /Type /Page ', 'failed'],
    ['a PDF of endless marks', 'a.pdf', () => `%PDF-${'/ObjStm'.repeat(250_000)}stream`, 'failed'],
    ['no zip', 'a.docx', () => content.repeat(9), 'failed'],
    ['a zip that lost its beginning', 'a.docx', () => zipOf([{ name, content }]).subarray(9), 'failed'],
    ['an encrypted part', 'a.docx', () => zipOf([{ name, content, flags: 1 }]), 'failed'],
    ['a name that climbs out', 'a.docx', () => zipOf([{ name: `../${name}`, content }]), 'failed'],
    ['2,001 entries', 'a.docx', () => zipOf([{ name, content }, ...sections(2000, {})]), 'size'],
    ['a bomb that lies', 'a.docx', () => zipOf([{ name, content: Buffer.alloc(11 * MIB), size: 9 }]), 'size'],
    ['bombs that add up', 'a.hwpx', () => zipOf(sections(4, { content: Buffer.alloc(8 * MIB) })), 'size'],
    [
      'entries that share their data',
      'a.hwpx',
      () => zipOf([{ name: 'Contents/section0.xml', content: 'a'.repeat(9000) }, ...sections(9, {})]),
      'size',
    ],
    ['endless tags', 'a.docx', () => zipOf([{ name, content: `${'<w:t '.repeat(MIB / 2)}` }]), 'failed'],
  ])('%s', async (_case, file, make, reason) => {
    expect(await read(file, make())).toEqual({ ok: false, reason });
  });

  test.skipIf(process.platform === 'win32')('a link, a pipe and a relative path', async () => {
    await read('real.txt', '글');
    symlinkSync(join(root, 'real.txt'), join(root, 'link.txt'));
    execFileSync('mkfifo', [join(root, 'pipe.txt')]);
    for (const path of [join(root, 'link.txt'), join(root, 'pipe.txt'), 'README.md', `${root}/\0.txt`]) {
      expect(await readDoc(path)).toEqual({ ok: false, reason: 'failed' });
    }
  });
});
