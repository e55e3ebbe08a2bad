import { useEffect, useSyncExternalStore } from 'react'
import { orThrow } from '@/common/results'
import { createListeners } from '@/common/store'
import { forgetFilmstrip } from './filmstrip'
import { type Envelope, makeEnvelope } from './resample'

interface WaveformEntry {
  /** Null when nothing could be had. */
  envelope: Envelope | null
  /** Without levels another file of the medium is asked: a found original or its proxy. */
  path: string
}

/** One entry and at most one request at a time for each medium of a project, for the life of the page. */
const entries = new Map<string, WaveformEntry>()
const requests = new Map<string, Promise<void>>()
const { subscribe, tell } = createListeners()

/** A copy of a project names its media alike. */
const keyOf = (mediaId: string, projectPath: string | null) => `${mediaId}\n${projectPath}`

async function request(mediaId: string, path: string, projectPath: string) {
  const key = keyOf(mediaId, projectPath)
  const keep = (envelope: Envelope | null) => {
    entries.set(key, { envelope, path })
    tell()
  }
  try {
    const answer = orThrow(await globalThis.desktopApi!.cacheAPI.getWaveform(projectPath, mediaId, path))
    const levels = answer.fine ?? (answer.rms?.length ? answer.rms : answer.peaks)
    keep(levels?.length ? makeEnvelope(levels, answer.duration || 0) : null)
  } catch (error) {
    console.warn('[Waveform]', mediaId, error)
    keep(null)
  } finally {
    requests.delete(key)
  }
}

/** Starts or joins the request of a medium. Without a path nothing is asked and nothing is remembered. */
export function loadWaveform(
  mediaId: string | null | undefined,
  mediaPath: string | null,
  projectPath: string | null,
): Promise<void> {
  if (!mediaId || !mediaPath || !projectPath || !globalThis.desktopApi) return Promise.resolve()
  const key = keyOf(mediaId, projectPath)
  const known = entries.get(key)
  if (known && (known.envelope || known.path === mediaPath)) return Promise.resolve()
  const earlier = requests.get(key)
  // It may have asked the file that the medium had before.
  if (earlier) return earlier.then(() => loadWaveform(mediaId, mediaPath, projectPath))
  const running = request(mediaId, mediaPath, projectPath)
  requests.set(key, running)
  return running
}

/** A medium has another file now: what the timeline draws of the former one is gone. */
export function forgetDrawn(mediaId: string) {
  forgetFilmstrip(mediaId)
  const isIts = (key: string) => key.startsWith(keyOf(mediaId, ''))
  const forget = () => {
    for (const key of entries.keys()) if (isIts(key)) entries.delete(key)
    tell()
  }
  forget()
  // What is being read is the former file.
  for (const [key, running] of requests) if (isIts(key)) void running.then(forget)
}

export function useWaveform(
  mediaId: string | null | undefined,
  mediaPath: string | null,
  projectPath: string | null,
): WaveformEntry | undefined {
  const entry = useSyncExternalStore(subscribe, () =>
    mediaId ? entries.get(keyOf(mediaId, projectPath)) : undefined,
  )
  // Undefined for what was forgotten, null for what can't be had from this file.
  useEffect(() => {
    if (!entry?.envelope) void loadWaveform(mediaId, mediaPath, projectPath)
  }, [mediaId, mediaPath, projectPath, entry?.envelope])
  return entry
}
