/*
 * Fetches a video's subtitles by letting the downloader write them into a temporary folder and
 * reading back the one file whose language fits best. Subtitles written by people are tried first
 * and automatic ones only if that gave no text, so a video may cost two downloader runs.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { readJsonFile } from '@/host/ground'
import { requireOutside } from '@/host/ground/http'
import { inTempFolder } from '@/host/media'
import { type Page, runDownloader } from '../downloader'
import { isYoutube } from './site'

interface Subtitles {
  vtt: string | null
  lang: string | null
}

const LANGUAGES = '.*-orig,en.*,en,de.*,de'
const WITHIN_MS = 60_000
const NONE: Subtitles = { vtt: null, lang: null }

/** The video's own language says it best; else the first. */
export function bestLanguage(languages: readonly string[], own = ''): string | undefined {
  const sorted = languages.toSorted()
  return (
    sorted.find((one) => one.endsWith('-orig')) ??
    sorted.find((one) => own && one.split('-')[0] === own.split('-')[0]) ??
    sorted[0]
  )
}

const loadWritten = (link: string, kind: '--write-subs' | '--write-auto-subs', langs: string) =>
  inTempFolder('subtitles', async (folder): Promise<Subtitles> => {
    // The output path is a template to the downloader, so percent signs in the folder's name are
    // doubled to stay literal.
    const output = join(folder.replaceAll('%', '%%'), 'video.%(ext)s')
    const format = ['--sub-format', 'vtt/best', '--convert-subs', 'vtt', '--output', output]
    const args = [
      '--skip-download',
      '--no-playlist',
      '--write-info-json',
      kind,
      '--sub-langs',
      langs,
      ...format,
    ]
    await runDownloader([...args, '--', link], { timeoutMs: WITHIN_MS })
    const files = await readdir(folder)
    // The language stands only in the file name: `video.pt-BR.vtt` gives `pt-BR`, while
    // `video.info.json` gives nothing.
    const languages = files.flatMap((name) => /^video\.(.+)\.vtt$/.exec(name)?.[1] ?? [])
    // Missing facts are no failure: the choice then rests on an `-orig` track or the sorted order.
    const facts = await readJsonFile<Page>(join(folder, 'video.info.json')).catch((): Page => ({}))
    const lang = bestLanguage(languages, facts.language)
    // The file has to be read here, inside the callback, while the temporary folder is still in
    // use.
    return lang ? { vtt: await readFile(join(folder, `video.${lang}.vtt`), 'utf8'), lang } : NONE
  })

interface Wish {
  langs?: string
  /** The searched site refuses whoever asks often: only who can't do without them asks it. */
  needed?: boolean
}

/** What is said in a video: written by people, else by a machine. */
export async function readSubtitles(
  link: string,
  { langs = LANGUAGES, needed = false }: Wish = {},
): Promise<Subtitles> {
  if (isYoutube(link) && !needed) return NONE
  await requireOutside(link)
  const byPeople = await loadWritten(link, '--write-subs', langs)
  return byPeople.vtt ? byPeople : loadWritten(link, '--write-auto-subs', langs)
}
