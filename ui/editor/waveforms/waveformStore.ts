import { useEffect, useSyncExternalStore } from 'react'
import { createListeners } from '@/common/store'
import { type Envelope, makeEnvelope } from './resample'

interface WaveformEntry {
  /** Null when nothing could be had. */
  envelope: Envelope | null
  /** Without levels another file of the medium is asked: a found original or its proxy. */
  path: string
}

/** One entry and at most one request at a time for each medium, for the life of the page. */
const entries = new Map<string, WaveformEntry>()
const requests = new Map<string, Promise<void>>()
const { subscribe, tell } = createListeners()

function keep(mediaId: string, entry: WaveformEntry) {
  entries.set(mediaId, entry)
  tell()
}

async function request(mediaId: string, path: string, projectPath: string) {
  try {
    const answer = await globalThis.desktopApi!.cacheAPI.getWaveform(projectPath, mediaId, path)
    if (!answer.success) {
      console.warn('[Waveform]', mediaId, answer.error)
      return keep(mediaId, { envelope: null, path })
    }
    const levels = answer.fine ?? (answer.rms?.length ? answer.rms : answer.peaks)
    keep(mediaId, { envelope: levels?.length ? makeEnvelope(levels, answer.duration || 0) : null, path })
  } catch (error) {
    console.warn('[Waveform]', mediaId, error)
    keep(mediaId, { envelope: null, path })
  } finally {
    requests.delete(mediaId)
  }
}

/** Starts or joins the request of a medium. Without a path nothing is asked and nothing is remembered. */
export function loadWaveform(
  mediaId: string | null | undefined,
  mediaPath: string | null,
  projectPath: string | null,
): Promise<void> {
  if (!mediaId || !mediaPath || !projectPath) return Promise.resolve()
  const known = entries.get(mediaId)
  if (known && (known.envelope || known.path === mediaPath)) return Promise.resolve()
  if (!globalThis.desktopApi) return Promise.resolve()
  const earlier = requests.get(mediaId)
  // It may have asked the file that the medium had before.
  if (earlier) return earlier.then(() => loadWaveform(mediaId, mediaPath, projectPath))
  const running = request(mediaId, mediaPath, projectPath)
  requests.set(mediaId, running)
  return running
}

/** Its medium has another file now. */
export function forgetWaveform(mediaId: string) {
  const forget = () => {
    entries.delete(mediaId)
    tell()
  }
  forget()
  // What is being read is the former file.
  void requests.get(mediaId)?.then(forget)
}

export function useWaveform(
  mediaId: string | null | undefined,
  mediaPath: string | null,
  projectPath: string | null,
): WaveformEntry | undefined {
  const entry = useSyncExternalStore(subscribe, () => (mediaId ? entries.get(mediaId) : undefined))
  const isForgotten = entry === undefined
  useEffect(() => {
    if (isForgotten || !entry?.envelope) void loadWaveform(mediaId, mediaPath, projectPath)
  }, [mediaId, mediaPath, projectPath, isForgotten, entry?.envelope])
  return entry
}
