import { expect, test } from 'vitest'
import { ShownError, withCode } from './failures'
import { failureInWords } from './inWords'

const system = (code: string) => Object.assign(new Error(`${code}: refused, mkdir '/filme'`), { code })
const full = 'write EPIPE: [out#0/mp4 @ 0x55] Error writing trailer: No space left on device'

test.each<[string, unknown, RegExp]>([
  [
    'a film that a stick can not take',
    withCode('ffmpeg 1: Error writing trailer of /filme/Urlaub.mp4: File too large', 'ENCODE_FAILED'),
    /größer als 4 GB/,
  ],
  ['a network drive that has gone', system('ENOTCONN'), /^Der Datenträger von „\/filme“ antwortet nicht/],
  [
    'a drive with footage that went away',
    new Error("EIO: i/o error, read '/media/karte/Strand.mp4'"),
    /^Der Datenträger mit den Aufnahmen antwortet nicht/,
  ],
  [
    'a drive that went away while the film was made',
    new Error('ffmpeg 1: /filme/Urlaub.mp4: Transport endpoint is not connected'),
    /^Der Datenträger von „\/filme“ antwortet nicht/,
  ],
  ['the log of an encoder on a full disk', withCode(full, 'EPIPE'), /^Der Datenträger ist voll: [^.]+\.$/],
  [
    'a folder without rights',
    withCode(system('EACCES'), 'EACCES'),
    /^In „\/filme“ darfst du nichts speichern/,
  ],
  ['a folder that nobody can make', system('ENOENT'), /^Den Ordner „\/filme“ gibt es nicht/],
  [
    'a folder that went away meanwhile',
    withCode('ffmpeg 1: /filme/Urlaub.mp4.seg000085.mp4: No such file or directory', 'ENCODE_FAILED'),
    /^Den Ordner „\/filme“ gibt es nicht mehr/,
  ],
  [
    'footage that went away',
    new Error('ffmpeg 1: /filme/Strand.mp4: No such file or directory'),
    /^Der Film konnte nicht/,
  ],
  ['a page that does not come', withCode('exporter.ready() timed out', 'MOUNT_FAILED'), /^Schließe andere/],
  [
    'what is already in words',
    withCode(new ShownError('„Meer“ fehlt.', 'ENCODE_FAILED'), 'ENCODE_FAILED'),
    /^„Meer“ fehlt\.$/,
  ],
  ['the log of a broken encoder', new Error('ffmpeg exited 1: Conversion failed!'), /^Der Film konnte nicht/],
])('%s becomes one sentence', (_name, error, sentence) => {
  expect(failureInWords(error, '/filme/Urlaub.mp4')).toMatch(sentence)
})
