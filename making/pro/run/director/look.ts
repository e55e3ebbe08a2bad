/*
 * Carries out a single look at a video and reports its progress and outcome to the chat. A short
 * reference is answered from its full analysis; a high-quality look with windows and a source
 * address loads those stretches separately; otherwise the loaded file is analysed by the move's
 * order. Unless the look is loose, its outcome is written into the shared `results`, where later
 * looks find it. Failures are shown in the chat and thrown on.
 */
import { messageOf } from '@/common/basics'
import { inWords } from '@/common/reasons'
import type { Section } from '@/host/bridge'
import {
  type AnalysisOrder,
  analyseForUpload,
  clipDurationOf,
  type UploadFile,
  type Windows,
} from '@/making/analysis'
import { cancelError } from '@/making/model'
import { fetchDirectorStep } from '@/making/pro/gateway'
import { loadStretch } from '@/making/world/links'
import { howFar, isStop, type RunChat } from '../progress'
import type { SourceUrls } from '../sources/files'
import { mergeWindowRecord } from './mergeRecords'
import { recordOf, withAdded, withFull } from './records'
import type { Analysed, DirectorMove, DirectorResults } from './types'

/** What the director's eyes are made of. */
export interface Sight {
  chat: RunChat
  reference: UploadFile | null
  targets: readonly UploadFile[]
  sourceUrls: SourceUrls | null
  results: DirectorResults
  /** Everything about the reference, still being found out. */
  referenceFull: Promise<Analysed | null> | null
  referenceSeconds: number
  deps: DirectorDeps
}

export interface DirectorDeps {
  step: typeof fetchDirectorStep<DirectorMove>
  analyse: typeof analyseForUpload
  durationOf: typeof clipDurationOf
  /** With the sound that the file was loaded with. */
  loadSection(url: string, section: Section, signal: AbortSignal, file?: string): Promise<{ path: string }>
}

export const realDeps = (): DirectorDeps => ({
  step: fetchDirectorStep,
  analyse: analyseForUpload,
  durationOf: clipDurationOf,
  loadSection: loadStretch,
})

/** Up to this length a reference is analysed once, in full, and that answers every look at it. */
export const SHORT_REFERENCE_S = 180

const LOOKS: Readonly<Record<string, string>> = {
  quick: 'Überblick',
  broad: 'Überblick aus der Ferne',
  detail: 'genauer',
  deep: 'genau',
}

interface LookOptions {
  /** Beside the conversation: it leaves the run's status alone. */
  isAside?: boolean
  /** Does not become what is known of the video. */
  isLoose?: boolean
  /** Beside another analysis of the same file. */
  alongside?: boolean
}

/**
 * A length of 0 doesn't count as short, so `found` doesn't wait for the full analysis then.
 */
const isShort = (seconds: number) => seconds > 0 && seconds <= SHORT_REFERENCE_S

export async function look(sight: Sight, move: DirectorMove, options: LookOptions = {}): Promise<Analysed> {
  const { chat, reference, targets, sourceUrls, results, referenceFull, deps } = sight
  const { signal } = chat
  const { index = 0, windows = [], wants = [], say } = move
  const isReference = move.video !== 'target'
  const file = isReference ? reference : targets[index]
  // Thrown before the chat entry is opened, so there is none to be marked as failed.
  if (!file)
    throw new Error(`Der Regisseur will ein Video sehen, das es nicht gibt (${move.video} ${index + 1}).`)
  const title = `${isReference ? 'Referenz' : `Ziel ${index + 1}`} — ${LOOKS[move.look ?? ''] ?? move.look}`
  const label = isReference ? 'reference' : `target ${index + 1}`
  const statusText = `${title}: ${say || 'läuft…'}`
  const { patch, done, failed } = chat.analysis({ engine: 'VDM2', clip: title, statusText })
  if (!options.isAside) chat.label(`${title}…`)
  const telling =
    (prefix = title) =>
    (news: Parameters<typeof howFar>[0]) =>
      patch({ statusText: `${prefix}: ${howFar(news)}` })
  const before = isReference ? results.reference : results.targets[index]
  // A first quick or broad look may run beside another analysis of the same file. Once something
  // is known of the video, only the caller's option allows that.
  const analyse = (order: AnalysisOrder['vdm2']) =>
    deps.analyse(file, {
      label,
      signal,
      order: { vdm2: order },
      onProgress: telling(),
      alongside: options.alongside || (!before && (move.look === 'quick' || move.look === 'broad')),
    })

  /** The stretches from the net, where they are better than the file that was loaded for analysis. */
  async function sharply(url: string): Promise<Analysed> {
    const wanted = windows.filter(([from, to]) => to > from)
    const seen: { record: NonNullable<Analysed['record']>; window: Windows[number] }[] = []
    // Turns false as soon as one stretch can't be had, which makes an analysis of the loaded file
    // necessary.
    let isWhole = true
    for (const [at, window] of wanted.entries()) {
      signal.throwIfAborted()
      const [startS, endS] = window
      const place = `Stelle ${at + 1}/${wanted.length}`
      patch({ statusText: `${title}: ${place} wird scharf geladen…` })
      try {
        const { path } = await deps.loadSection(url, { startS, endS }, signal, file!.path)
        // The stretch is a file of its own, so ranges in the times of the whole video don't fit
        // it. `timeOffset_s` tells where it begins in the whole: 12 for a window of 12–20 s.
        const { ranges: _, ...order } = move.vdm2 ?? {}
        const { record } = await deps.analyse(
          { path, name: `${file!.name || 'video'} ${startS.toFixed(1)}-${endS.toFixed(1)}` },
          {
            label: `${label} ${Math.round(startS)}–${Math.round(endS)} s`,
            signal,
            order: { vdm2: { ...order, timeOffset_s: startS } },
            onProgress: telling(`${title} (scharf, ${place})`),
          },
        )
        seen.push({ record, window })
      } catch (error) {
        // A stop ends the whole look, while another failure costs only the sharp view of this
        // stretch.
        if (isStop(error, signal)) throw error
        isWhole = false
        chat.notice(
          inWords(
            `Scharfer Blick (${title}, ${Math.round(startS)}–${Math.round(endS)} s) nicht geladen: ${messageOf(error) || 'kein Ergebnis'} — diese Stelle wird auf der Analysedatei angesehen.`,
          ),
        )
      }
    }
    // For the reference this waits until the full analysis has settled; if that was rejected, the
    // look fails with it.
    const known = isReference ? withFull(await referenceFull, before ?? null) : before
    // What is known serves as the base as long as no stretch has failed. Otherwise the move's
    // whole order runs on the loaded file, so that a failed stretch is still looked at there.
    const base = known && isWhole ? known : await analyse(move.vdm2)
    const record = await recordOf(base)
    if (!record) return base
    // Stretches are laid in one by one, in the order of the move, so where two overlap the later
    // one meets what the earlier one left.
    return withAdded(base, record, (known) =>
      seen.reduce((all, one) => mergeWindowRecord(all, one.record, [one.window])!, known),
    )
  }

  async function found(): Promise<Analysed> {
    const isHigh = move.quality === 'high'
    // High quality skips this shortcut, and a full analysis that ended in null falls through to a
    // look of its own.
    if (isReference && referenceFull && !isHigh && isShort(sight.referenceSeconds)) {
      const full = await referenceFull
      if (full) return full
    }
    const url = isReference ? sourceUrls?.reference : sourceUrls?.targets[index]
    return isHigh && url && windows.length > 0 ? sharply(url) : analyse(move.vdm2)
  }

  try {
    // This stands inside the try so that a run which was stopped already still closes its chat
    // entry through `failed`.
    signal.throwIfAborted()
    const result = await found()
    // Early looks at the targets write here as well, so a follow-up look at the same target finds
    // them in `before`.
    if (!options.isLoose) {
      if (isReference) results.reference = result
      else results.targets[index] = result
    }
    const places = windows.length > 0 ? `${windows.length} Stelle(n)` : 'ganzes Video'
    const detail = [say, wants.length > 0 && `Gefragt: ${wants.join(', ')}`, places].filter(
      (line) => typeof line === 'string' && line !== '',
    ) as string[]
    done(`Analyse — ${title}`, detail)
    return result
  } catch (error) {
    failed(error, `Analyse — ${title}`, [messageOf(error)])
    // Callers get the same cancel error, however the stop showed itself.
    throw isStop(error, signal) ? cancelError() : error
  } finally {
    // A look aside has set no label, and clearing it would wipe out the one that the conversation
    // is showing.
    if (!options.isAside) chat.label('')
  }
}
