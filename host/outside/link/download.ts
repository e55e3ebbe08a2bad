/*
 * Turns a link or search words into a wish and the wish into a local file. `downloadLink` builds
 * the wish, `load` answers it from the store or has it made, and `fill` puts the film into a
 * folder that moves to its final place once whole. A link to a media file is loaded directly,
 * other links go through `loadPage`. For a stretch of a media file, `fill` calls `load` again
 * without the section: that wish has another key, so it doesn't wait for itself.
 */
import { rename, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { LinkOptions, LinkProgress, LoadedLink, Section } from '@/host/bridge'
import { createSharedWork, type Listener } from '@/host/ground'
import { requireOutside } from '@/host/ground/http'
import { findVideos } from '../search/youtube'
import { cutStretch, findLinkedFile, type LinkedFile, loadFile } from './file'
import { safeTitle } from './names'
import { loadPage } from './page'
import { addStored, fillFolder, findStored, keyOf, pathOf } from './store'

type Progress = Omit<LinkProgress, 'jobId'>
type Steps = Required<Listener<Progress>>

/**
 * `section` is null for the whole film. `longestS` isn't part of the key, so a film that is
 * already stored is returned whatever its length.
 */
interface Wish {
  url: string
  quality: 'best' | 'analysis'
  language: string
  section: Section | null
  longestS?: number
}

const NO_LINK = 'Das ist kein Link.'
/** A search finds what somebody else chose: enough for an insert, never a whole film. */
const SEARCHED = { shorterThanS: 600, firstS: 30, mostS: 600 }

function sectionOf({ section }: LinkOptions): Section | null {
  if (!section) return null
  const [startS, endS] = [Math.max(0, Number(section.startS)), Number(section.endS)]
  // Negated so that NaN is refused as well: each comparison with NaN is false. A start of -2 with
  // an end of 5 has become 0 to 5 by now.
  if (!(endS > startS)) throw new Error('Der Ausschnitt hat keine Länge.')
  return { startS, endS }
}

/**
 * "de-DE" and "de_AT" give "de"; "german" gives "", which means no wish. Just letters get through,
 * as the result becomes part of the downloader's format expression.
 */
const languageOf = ({ language }: LinkOptions) => /^[a-z]{2,3}(?=$|[-_])/i.exec(language ?? '')?.[0] ?? ''

async function searched(words: string, options: LinkOptions, signal?: AbortSignal): Promise<Wish> {
  const found = await findVideos(words, 10, signal)
  // A duration of 0 means that the length is unknown, so such a hit is passed over.
  const short = found.find(({ duration }) => duration > 0 && duration < SEARCHED.shorterThanS)
  if (!short) throw new Error(`Zu „${words}“ wurde kein kurzes Video gefunden.`)
  const { startS, endS } = sectionOf(options) ?? { startS: 0, endS: SEARCHED.firstS }
  // Asked for 100 to 900, it gives 100 to 700; without a section it is 0 to 30.
  const section = { startS, endS: Math.min(endS, startS + SEARCHED.mostS) }
  return { url: short.url, quality: options.quality ?? 'best', language: languageOf(options), section }
}

function linked(link: unknown, options: LinkOptions): Wish {
  const url = URL.parse(String(link ?? '').trim())
  if (!url || !/^https?:$/.test(url.protocol)) throw new Error(NO_LINK)
  // The part after # would give the same film a second key.
  url.hash = ''
  const quality = options.quality === 'analysis' ? 'analysis' : 'best'
  const { longestS } = options
  return { url: url.href, quality, language: languageOf(options), section: sectionOf(options), longestS }
}

async function fill(folder: string, wish: Wish, file: LinkedFile | null, steps: Steps) {
  const { url, section } = wish
  const named = async (loaded: string, title: string) => {
    const fileName = title + extname(loaded)
    await rename(loaded, join(folder, fileName))
    return { url, title, fileName }
  }
  if (!file) {
    const { page, file: loaded } = await loadPage(
      url,
      folder,
      { ...wish, section: section ?? undefined },
      steps,
    )
    // The facts were input for the downloader; the finished folder holds just the film.
    await rm(join(folder, 'facts.json'), { force: true })
    const { title, ...entry } = await named(loaded, safeTitle(page.title ?? ''))
    // The title keeps the characters that the file name had to lose.
    return { ...entry, title: page.title || title }
  }
  const target = join(folder, `video${section ? '.mp4' : file.extension}`)
  if (section) {
    // Further stretches of the film are cut from the same file.
    const whole = await load({ ...wish, section: null }, steps)
    await cutStretch(whole.path, section, target)
  } else {
    const onPercent = (percent: number) => steps.onProgress({ phase: 'download', percent })
    await loadFile(url, target, { signal: steps.signal, onPercent })
  }
  return named(target, file.title)
}

const share = createSharedWork<LoadedLink, Progress>()

async function load(wish: Wish, listener: Listener<Progress>): Promise<LoadedLink> {
  const key = keyOf(wish.url, wish.quality, wish.language, wish.section)
  const stored = await findStored(key)
  if (stored) {
    const { fileName, title } = stored
    return { path: pathOf(key, stored), fileName, title, reused: true }
  }
  const work = async (steps: Steps): Promise<LoadedLink> => {
    // Comes before the first request to the address.
    await requireOutside(wish.url)
    const file = await findLinkedFile(wish.url, steps.signal)
    const entry = await fillFolder(key, (folder) => fill(folder, wish, file, steps))
    // Needs the folder in its final place, because it reads the file's size there.
    await addStored(key, { ...entry, ...(wish.language && { language: wish.language }) })
    return { path: pathOf(key, entry), fileName: entry.fileName, title: entry.title, reused: false }
  }
  return share(key, work, listener)
}

/** Makes a local file of the video behind a link, or of the first short one that a search finds. */
export async function downloadLink(link: string, options: LinkOptions, listener: Listener<Progress>) {
  const words = typeof options.search === 'string' ? options.search.trim() : ''
  const wish = words ? await searched(words, options, listener.signal) : linked(link, options)
  const loaded = await load(wish, listener)
  listener.onProgress?.({ phase: 'done', percent: 100 })
  return loaded
}
