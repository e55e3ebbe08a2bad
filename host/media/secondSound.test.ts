import { readFile, writeFile } from 'node:fs/promises'
import { beforeAll, expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { generateWaveform } from './cache/waveforms'
import { conformVFR, transcodeForAnalysis } from './conversions'
import { extractAudioClip, extractVideoClip } from './extract'
import { proxyArgs } from './proxy/encode'
import { PROXY_PROFILES } from './proxy/profiles'
import { runJob } from './run/job'
import { AudioConformer } from './sound/conformer'

const media = prepareTestMedia()
let film = ''

/** Phones record the room beside the usual sound, with more channels and in a way that FFmpeg doesn't know. */
beforeAll(async () => {
  const sounds = ['-f', 'lavfi', '-i', 'sine=d=2', '-f', 'lavfi', '-i', 'anullsrc=cl=4.0,atrim=end=2']
  const streams = ['-map', '0', '-map', '1', '-map', '2', '-disposition:a', 'default', '-c:a', 'aac']
  film = await media.make(
    'phone.mp4',
    ...['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=2', ...sounds, ...streams],
  )
  const bytes = await readFile(film)
  bytes.write('apac', bytes.lastIndexOf('mp4a'))
  bytes.write('free', bytes.lastIndexOf('esds'))
  await writeFile(film, bytes)
})

test.each<[string, (target: string) => Promise<unknown>]>([
  ['waveform', () => generateWaveform(media.folder, 'phone', film)],
  ['light copy', (target) => runJob([...proxyArgs(film, PROXY_PROFILES['480p']!, null, 'libx264'), target])],
  ['copy with a steady rate', (target) => conformVFR(film, target, 25)],
  ['small copy', (target) => transcodeForAnalysis(film, target, { targetBytes: 1e6, durationS: 2 })],
  ['cut piece', () => extractVideoClip(film, { startS: 0, endS: 1, keepAudio: true, inline: true })],
  ['sound for pages', () => new AudioConformer().conform('phone', film, media.folder)],
  ['voice', () => extractAudioClip(film, { startS: 0, endS: 1, keepAs: 'phone' })],
])('a film with a second sound that nobody can read has its %s', async (name, make) => {
  const answer = await make(media.path(`${name}.mp4`))
  if (answer) expect(answer).toMatchObject({ success: true })
})
