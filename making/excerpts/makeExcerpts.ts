/*
 * Takes the spans that `excerptSpans` finds worth it, has each cut to a file and turns it into
 * actions that make the clips play that file. The files are made one after another, and one that
 * fails is noted while the rest go on. The actions are both collected in the result and handed to
 * `dispatch` file by file.
 */
import { messageOf, padded } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { persistSection } from '@/making/world/media'
import { excerptSpans, repointActions } from './spans'

/** 1:05, or 1:02:05 from an hour on. */
export function clock(seconds: number): string {
  const whole = Math.round(seconds)
  const [hours, minutes, rest] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  return hours > 0 ? `${hours}:${padded(minutes)}:${padded(rest)}` : `${minutes}:${padded(rest)}`
}

interface ExcerptOptions {
  projectPath: string
  cut?: typeof persistSection
  onStatus?: (text: string, percent: number) => void
  /** Gets the changes of each file as soon as it is there. */
  dispatch?: (actions: EditorAction[]) => void
  signal?: AbortSignal
}

export interface ExcerptsMade {
  /**
   * Holds what `dispatch` already got as well, so a caller that applies both would add each medium
   * twice.
   */
  actions: EditorAction[]
  done: { name: string; seconds: number; sourceS: number }[]
  failed: { name: string; error: string }[]
}

/** Cuts short working files out of long sources, so that nobody has to read an hour for a minute. */
export async function makeExcerpts(state: EditorState, options: ExcerptOptions): Promise<ExcerptsMade> {
  const { projectPath, cut = persistSection, onStatus, dispatch, signal } = options
  const made: ExcerptsMade = { actions: [], done: [], failed: [] }
  const spans = excerptSpans(state)
  for (const [index, span] of spans.entries()) {
    // Stands outside the `try`, so that a cancel rejects the whole call and isn't listed as a
    // failed file. It takes effect between files.
    signal?.throwIfAborted()
    const name = span.media?.name || 'Video'
    const label = `${name} (Ausschnitt ${clock(span.startS)}–${clock(span.endS)})`
    // Counts finished files: the last of four starts at 75, and 100 is not reported here.
    onStatus?.(`Kurze Arbeitsdatei ${index + 1}/${spans.length}: ${label}…`, (100 * index) / spans.length)
    try {
      const { source, startS, endS } = span
      const saved = await cut(projectPath, source, { startS, endS, keepAudio: true }, 'excerpt')
      // The state from the start still fits after earlier dispatches, because no clip belongs to
      // two spans.
      const actions = repointActions(state, span, saved, label)
      made.actions.push(...actions)
      dispatch?.(actions)
      made.done.push({ name, seconds: span.endS - span.startS, sourceS: span.media?.duration ?? 0 })
    } catch (error) {
      made.failed.push({ name, error: messageOf(error) })
    }
  }
  return made
}

export const excerptReport = (done: ExcerptsMade['done']): string[] =>
  done.map(
    ({ name, seconds, sourceS }) =>
      `Kurze Arbeitsdatei für ${name} erstellt (${Math.round(seconds)} s statt ${clock(sourceS)})`,
  )
