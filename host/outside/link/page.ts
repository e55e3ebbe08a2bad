import { readdir, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { LinkOptions, LinkProgress } from '@/host/bridge'
import { resolveFfmpegPath } from '@/host/media'
import { readPage, runDownloader } from '../downloader'

export interface PageSteps {
  signal: AbortSignal
  onProgress: (progress: Omit<LinkProgress, 'jobId'>) => void
}

type Wish = Pick<LinkOptions, 'section' | 'quality' | 'language' | 'longestS'>

/** More than whoever asked wants to have. */
export class TooLong extends Error {
  constructor(readonly lengthS: number) {
    super(`Das Video ist ${Math.round(lengthS / 60)} Minuten lang.`)
  }
}

/** Best picture with best sound, in the language asked for where the video has it. */
function formatsFor({ language }: Wish): string {
  const usual = 'bv*+ba/b'
  return language ? `bv*+ba[language^=${language}]/b[language^=${language}]/${usual}` : usual
}

/** What is only looked at needs few lines; of two equals the one that plays everywhere. */
const orderFor = ({ quality }: Wish) =>
  quality === 'analysis' ? 'res:480,vcodec:h264,acodec:aac' : 'res,fps,vcodec:h264,acodec:aac'

const MARK = '[zq]'
const PROGRESS = ['downloaded_bytes', 'total_bytes', 'total_bytes_estimate']
  .map((field) => `%(progress.${field})s`)
  .join(' ')

/** Picture and sound load one after the other, and each counts from zero: what is shown never goes back. */
function percentReader(onPercent: (percent: number) => void) {
  let most = 0
  return (line: string) => {
    if (!line.startsWith(MARK)) return
    const [loaded = 0, total, estimate] = line.slice(MARK.length).trim().split(' ').map(Number)
    const percent = (100 * loaded) / (total || estimate || Infinity)
    if (percent > most) onPercent((most = Math.min(100, percent)))
  }
}

export async function loadPage(link: string, folder: string, wish: Wish, { signal, onProgress }: PageSteps) {
  const onPhase = (phase: LinkProgress['phase']) => onProgress({ phase })
  const { page, json } = await readPage(link, { signal, onPhase })
  if (page.is_live) throw new Error('Das ist eine laufende Übertragung: Sie lässt sich erst danach laden.')
  const { section, longestS = Number.POSITIVE_INFINITY } = wish
  if (!section && page.duration && page.duration > longestS) throw new TooLong(page.duration)
  const facts = join(folder, 'facts.json')
  await writeFile(facts, json)
  onProgress({ phase: 'download', percent: 0 })
  const program = resolveFfmpegPath()
  await runDownloader(
    [
      ...['--load-info-json', facts, '--format', formatsFor(wish), '--format-sort', orderFor(wish)],
      ...[
        '--merge-output-format',
        'mp4/mkv',
        '--output',
        join(folder.replaceAll('%', '%%'), 'video.%(ext)s'),
      ],
      ...['--newline', '--progress-template', `download:${MARK} ${PROGRESS}`],
      // Without a folder in front it is found as every program is.
      ...(program === 'ffmpeg' ? [] : ['--ffmpeg-location', program]),
      ...(section
        ? ['--download-sections', `*${section.startS}-${section.endS}`, '--force-keyframes-at-cuts']
        : []),
    ],
    { signal, onPhase, onLine: percentReader((percent) => onProgress({ phase: 'download', percent })) },
  )
  return { page, file: await loadedFile(folder) }
}

async function loadedFile(folder: string): Promise<string> {
  const name = (await readdir(folder)).find((one) => one.startsWith('video.') && extname(one) !== '.part')
  if (!name) throw new Error('Download ohne Datei')
  return join(folder, name)
}
