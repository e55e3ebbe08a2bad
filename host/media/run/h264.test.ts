/*
 * Checks that arguments written for libx264 still work with an FFmpeg that lacks it. A wrapper
 * script around the real program plays that FFmpeg. Each test puts its path into the shared
 * `programs`, and `verifyInstallation` must run before `runFfmpeg`, because it sets the encoder by
 * which arguments are rewritten.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, writeFileSync } from 'node:fs'
import { afterEach, expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { findH264 } from './h264'
import { initialize, programs, runFfmpeg, verifyInstallation } from './programs'

const media = prepareTestMedia()

/** An FFmpeg as some systems ship it: without x264, but with what is named here. */
function withoutX264(encoder: string) {
  const path = media.path(`ffmpeg-${encoder}`)
  // The first matching case wins: the chosen encoder is turned back into libx264 for the real
  // program, while `-preset`, `-crf` and `-tune` end the script, so one left over fails the run.
  writeFileSync(
    path,
    `#!/usr/bin/env bash
if [ "$1" = -version ]; then ffmpeg -version | sed 's/--enable-libx264//'; exit; fi
args=()
while [ $# -gt 0 ]; do
  case "$1" in
    libx264|h264_*) echo "Unknown encoder '$1'" >&2; exit 1 ;;
    ${encoder}) args+=(libx264) ;;
    -rc_mode|-allow_skip_frames) shift ;;
    -preset|-crf|-tune) echo "Unrecognized option '$1'" >&2; exit 1 ;;
    libopenh264) echo "Unknown encoder" >&2; exit 1 ;;
    *) args+=("$1") ;;
  esac
  shift
done
exec ffmpeg "\${args[@]}"`,
  )
  chmodSync(path, 0o755)
  return path
}

afterEach(() => initialize())

const FILM = ['-v', 'error', '-y', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:d=0.5:r=20']

test('without x264 films are made by the encoder that is there', async () => {
  programs.ffmpegPath = withoutX264('libopenh264')
  await verifyInstallation()
  const film = media.path('made.mp4')
  // Crf 18 becomes 24 * 2 ** 0, so `-b:v 24M`; preset and crf are dropped with their values.
  const args = [...FILM, '-c:v', 'libx264', '-preset', 'faster', '-crf', '18', '-pix_fmt', 'yuv420p', film]
  expect(await runFfmpeg(args)).toMatchObject({ code: 0 })
  const facts = [
    '-v',
    'error',
    '-count_frames',
    '-show_entries',
    'stream=codec_name,nb_read_frames',
    '-of',
    'csv=p=0',
  ]
  // Half a second at 20 pictures a second makes 10.
  expect(execFileSync('ffprobe', [...facts, film], { encoding: 'utf8' }).trim()).toBe('h264,10')
})

test('an FFmpeg without any H.264 is told by what helps', async () => {
  programs.ffmpegPath = withoutX264('nothing')
  expect(await findH264(programs.ffmpegPath)).toBeNull()
  await verifyInstallation()
  // The error thrown for the missing encoder comes back as `spawnError`, since `runFfmpeg` catches
  // it.
  const { spawnError } = await runFfmpeg([...FILM, '-c:v', 'libx264', media.path('none.mp4')])
  expect(spawnError).toContain('Installiere')
  expect(await runFfmpeg([...FILM, '-c:v', 'mpeg4', media.path('other.mp4')])).toMatchObject({ code: 0 })
})
