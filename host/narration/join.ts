/*
 * Decodes each line to mono 16-bit samples at one rate, has them assembled into a WAV, and then
 * makes a black film around it. A line that can't be read is noted in skipped and the others go
 * on; with none left the call throws. The WAV has to be in place before the film is made, which
 * reads it from its final path.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { NarrationRequest } from '@/host/bridge'
import { ensureFolder, messageOf, replaceFile } from '@/host/ground'
import { runFfmpeg, writeWhole } from '@/host/media'
import { validatePath } from '@/host/paths'
import { assembleNarration, type Piece, RATE } from './assemble'

const QUIET = ['-hide_banner', '-loglevel', 'error']

async function ffmpeg(args: readonly string[]): Promise<Buffer> {
  const { code, stdout, stderr, spawnError } = await runFfmpeg([...QUIET, ...args])
  if (spawnError) throw new Error(spawnError)
  if (code === 0) return stdout
  throw new Error(`ffmpeg ${code}: ${stderr.trim().split('\n').slice(-3).join(' | ')}`)
}

/** Any sound as samples of one kind, so that joining is plain arithmetic. */
const decodeToPcm = (source: string) =>
  ffmpeg(['-i', source, '-vn', '-ac', '1', '-ar', `${RATE}`, '-f', 's16le', '-acodec', 'pcm_s16le', 'pipe:1'])

/** A picture without anything, for analysers that only take films. */
const makeBlackVideo = async (wav: string, target: string, seconds: number) => {
  // The picture is made as long as the sound, at least 0.1 s, and -shortest ends the film with
  // whichever stream stops first.
  await ffmpeg([
    ...['-y', '-f', 'lavfi', '-i', `color=c=black:s=1280x720:r=25:d=${Math.max(0.1, seconds).toFixed(3)}`],
    ...['-i', wav, '-c:v', 'libx264', '-preset', 'veryfast', '-tune', 'stillimage', '-pix_fmt', 'yuv420p'],
    ...['-c:a', 'aac', '-b:a', '192k', '-shortest', '-movflags', '+faststart', target],
  ])
}

export async function joinNarration(request: NarrationRequest) {
  const { lines, leadInS, defaultPauseS, wavName = 'Sprecher.wav', mp4Name = 'Sprecher.mp4' } = request
  const outDir = request.outDir
    ? await validatePath(request.outDir)
    : await mkdtemp(join(tmpdir(), `zq-sprecher-${Date.now()}_`))
  // The names are joined to the folder first, so that the check sees the full path of each file.
  const [wavPath, mp4Target] = await Promise.all(
    [wavName, mp4Name].map((name) => validatePath(join(outDir, name))),
  )
  await ensureFolder(outDir)
  // Two may be joined into one folder at the same time.
  const work = await mkdtemp(join(outDir, '.lines-'))
  const pieces: Piece[] = []
  const skipped: { id: string; error: string }[] = []
  try {
    for (const [index, { id, data, path, pauseAfterS }] of lines.entries()) {
      try {
        // A path wins over data. Bytes go to a file named by position, such as line_0001.bin, so
        // that lines with equal ids don't overwrite each other.
        const source = path
          ? await validatePath(path)
          : join(work, `line_${`${index + 1}`.padStart(4, '0')}.bin`)
        if (!path) await writeFile(source, Buffer.from(data ?? []))
        const samples = await decodeToPcm(source)
        if (samples.length === 0) throw new Error('keine Audiodaten')
        pieces.push({ id, samples, pauseAfterS })
      } catch (error) {
        skipped.push({ id, error: messageOf(error) })
      }
    }
  } finally {
    // By now the samples are in memory. Nobody waits for the removal, so the folder may outlive
    // the call for a moment, and a failure to remove it is ignored.
    void rm(work, { recursive: true, force: true }).catch(() => {})
  }
  if (pieces.length === 0)
    throw new Error('Keine gesprochene Zeile lesbar — die Sprecher-Datei konnte nicht gebaut werden.')
  const { wav, durationS, lines: times } = assembleNarration(pieces, { leadInS, defaultPauseS })
  await replaceFile(wavPath!, (part) => writeFile(part, wav))
  const makeFilm = (part: string) => makeBlackVideo(wavPath!, part, durationS)
  // A failed film doesn't reject: its message becomes mp4Error and mp4Path stays null, while the
  // WAV is still returned.
  const mp4Error = await writeWhole(mp4Target!, makeFilm).then(
    () => undefined,
    (error) => messageOf(error),
  )
  const mp4Path = mp4Error === undefined ? mp4Target! : null
  return { wavPath: wavPath!, mp4Path, mp4Error, durationS, sampleRate: RATE, lines: times, skipped }
}
