import { copyFile, rm } from 'node:fs/promises'
import { extname } from 'node:path'
import { attempt } from '@/common/basics'
import { FILE_TYPES, mediaKindOf } from '@/common/media'
import type { Section } from '@/host/bridge'
import { streamDownload } from '@/host/downloads'
import { type HttpAnswer, outsideOnly, send } from '@/host/ground/http'
import { ffmpegHandler } from '@/host/media'
import { safeTitle } from './names'

/** A connection that says nothing for so long is broken. */
const SILENCE_MS = 60_000

/** The usual ending of files of a type. */
const extensionFor = (type: string): string =>
  Object.entries(FILE_TYPES).find(([, { contentType }]) => contentType === type)?.[0] ?? ''

export interface LinkedFile {
  title: string
  extension: string
}

function plainName(url: URL): string {
  const name = url.pathname.split('/').at(-1) ?? ''
  return attempt(() => decodeURIComponent(name), name)
}

/** The film or sound that an answer carries; null for a page. */
function linkedFile({ headers, url }: Pick<HttpAnswer, 'headers' | 'url'>): LinkedFile | null {
  const [type = ''] = (headers['content-type'] ?? '').toLowerCase().split(';')
  const name = plainName(url)
  const named = ['video', 'audio'].includes(mediaKindOf(name) ?? '') ? extname(name) : ''
  const extension = /^(video|audio)\//.test(type) ? named || extensionFor(type.trim()) : ''
  const found = extension || (/^(application\/octet-stream|binary\/octet-stream|)$/.test(type) ? named : '')
  return found
    ? { title: safeTitle(name.slice(0, name.length - extname(name).length)), extension: found }
    : null
}

/** Whether a link leads to a media file itself. What can't be asked is left to the downloader. */
export async function findLinkedFile(url: string, signal: AbortSignal): Promise<LinkedFile | null> {
  try {
    const answer = await send({ url, signal, silence: SILENCE_MS, ...outsideOnly(url) })
    answer.body.on('error', () => {}).destroy()
    return answer.status === 200 ? linkedFile(answer) : null
  } catch {
    signal.throwIfAborted()
    return null
  }
}

interface FileSteps {
  signal: AbortSignal
  onPercent: (percent: number) => void
}

export const loadFile = (url: string, target: string, { signal, onPercent }: FileSteps) =>
  streamDownload(url, target, {
    signal,
    silence: SILENCE_MS,
    ...outsideOnly(url),
    onProgress: ({ received, total }) => onPercent(total ? (100 * received) / total : 0),
  })

/** Cuts a stretch of a loaded film exactly at its times. */
export async function cutStretch(film: string, { startS, endS }: Section, target: string) {
  const cut = await ffmpegHandler.extractVideoClip(film, { startS, endS, keepAudio: true })
  if (!cut.success || !cut.path) throw new Error(cut.success ? 'Schnitt ohne Datei' : cut.error)
  await copyFile(cut.path, target)
  await rm(cut.path, { force: true })
}
