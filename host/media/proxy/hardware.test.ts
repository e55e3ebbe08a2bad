/*
 * Checks how encoder and decoder are chosen and which FFmpeg arguments follow. The choice of an
 * encoder runs against small shell scripts that play FFmpeg, so no graphics card is needed; the
 * argument builders are called directly with the 720p profile.
 */
import { chmod, readFile, writeFile } from 'node:fs/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { proxyArgs } from './encode'
import {
  buildDecoderArgs,
  buildEncoderArgs,
  buildScaleFilter,
  chooseEncoder,
  HW_DECODERS,
  ofThisCard,
} from './hardware'
import { PROXY_PROFILES } from './profiles'

const media = prepareTestMedia()
const profile = PROXY_PROFILES['720p']!
const decoder = (name: string) => HW_DECODERS.find((candidate) => candidate.name === name) ?? null

/** An FFmpeg that lists some encoders and can drive others. */
async function standIn(listed: string, working: string) {
  const path = media.path(`ffmpeg-${listed.length}-${working}`)
  await writeFile(
    path,
    `#!/bin/sh
echo "$@" >> ${media.folder}/runs
case "$*" in
  *-encoders*) echo "${listed}" ;;
  *${working}*) exit 0 ;;
  *hang*) sleep 9 ;;
  *) exit 1 ;;
esac`,
  )
  await chmod(path, 0o755)
  return path
}

// In the first case h264_nvenc is tried first and refused, so the next in order is taken. In the
// last, my_h264_amf contains a known name but is not one, since whole words are compared.
test.each([
  [' V..... h264_nvenc NVENC\n V..... h264_qsv QSV', 'h264_qsv', 'h264_qsv'],
  [' V..... h264_nvenc NVENC', 'nothing', 'libx264'],
  [' V..... my_h264_amf other', 'amf', 'libx264'],
])('of the encoders %j, with %s working, %s is taken', async (listed, working, expected) => {
  expect(await chooseEncoder(await standIn(listed, working))).toBe(expected)
  expect(await readFile(media.path('runs'), 'utf8')).toContain('-encoders')
})

test('a card that fails while the program runs is left, and taken again once it works', async () => {
  // On Linux without a card the trial would be skipped and 'processor' come back each time.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  vi.useFakeTimers({ toFake: ['performance'] })
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks())
  let works = true
  const encoder = ofThisCard(async () => (works ? 'card' : 'processor'), 'processor')
  for (const now of ['card', 'processor', 'card']) {
    works = now === 'card'
    expect(await encoder()).toBe(now)
    // The answer must hold for 30 seconds even though the card has changed; the 60 seconds below
    // then bring a new trial.
    works = !works
    expect(await encoder()).toBe(now)
    vi.advanceTimersByTime(60_000)
  }
})

test('each card gets its own settings, and frames stay on it where they can', () => {
  expect(buildEncoderArgs('libx264', profile).join(' ')).toBe(
    '-c:v libx264 -crf 23 -preset veryfast -tune fastdecode -b:v 2M',
  )
  // The profile's crf is 23: NVENC adds 2, QSV adds 1.
  expect(buildEncoderArgs('h264_nvenc', profile).join(' ')).toContain('-cq 25')
  expect(buildEncoderArgs('h264_qsv', profile).join(' ')).toContain('-global_quality 24')
  expect(buildDecoderArgs(decoder('d3d11va'))).toEqual(['-hwaccel', 'd3d11va'])
  expect(buildScaleFilter(profile, decoder('cuda'), 'h264_nvenc')).toBe(
    'scale_cuda=1280:720:force_original_aspect_ratio=decrease,scale_cuda=trunc(iw/2)*2:trunc(ih/2)*2',
  )
  // Both decoders leave frames on the card, where libx264 can't read them, so they are fetched
  // first.
  for (const name of ['cuda', 'videotoolbox'])
    expect(buildScaleFilter(profile, decoder(name), 'libx264')).toMatch(
      /^hwdownload,format=nv12,scale=1280:720/,
    )
  expect(buildScaleFilter(profile, decoder('d3d11va'), 'h264_nvenc')).toMatch(/^scale=1280:720/)
  expect(proxyArgs('a', profile, decoder('cuda'), 'h264_nvenc')).not.toContain('-pix_fmt')
})
