/*
 * Turns the gateway's wishes for other people's statements into the input with which the run goes
 * on. The clips are fetched, looked up on disk, listed on a card and analysed one after another.
 * Files, names and analyses share one order and take the place of the run's uploads. Missing or
 * unreadable clips are noted and skipped, while having none left, or failing to analyse one, ends
 * the turn with an error.
 */
import { messageOf, withComma } from '@/common/basics'
import {
  clipName,
  compilationNote,
  type FoundClip,
  fetchCompilationClips,
  realCompilationDeps,
} from '@/making/pro/assets/compilation'
import type { ProFile } from '@/making/runs'
import { fileOnDisk } from '@/making/world/media'
import { ANSWERED } from '../wave/next'
import type { ProWaveInput } from '../wave/types'
import type { RunWork } from '../wave/work'
import { analyseOwn } from './analyse'

const SAID_CHARS = 90

interface Read {
  clip: FoundClip
  file: ProFile
}

/** Where nobody can read what is said, that is the reason, and not that nothing was found. */
const isSilent = (reasons: string) =>
  reasons.split(' · ').every((reason) => reason.endsWith('keine Untertitel'))

/**
 * Numbers from 1 and prefers the channel to the title. A clip from 12 s to 15.5 s is told with its
 * length, 3.5 s, not with its place in the video.
 */
function clipLine({ channel, title, says, start_s, end_s }: FoundClip, index: number): string {
  const who = channel || title || 'Clip'
  return `${index + 1}. ${who} — „${says.slice(0, SAID_CHARS)}“ (${withComma(end_s - start_s, 1)} s)`
}

/** Finds the statements that a compilation is made of, each as a video of its own. */
async function findClips(wishes: Record<string, unknown>, { chat }: RunWork): Promise<Read[]> {
  const { signal, label } = chat
  const { done, failed } = chat.step('Clips suchen')
  // Declared outside the try so that the failure card can still list what was gathered before the
  // throw.
  const missed: string[] = []
  try {
    const deps = realCompilationDeps()
    const { clips, missing } = await fetchCompilationClips(wishes, { deps, signal, onStatus: label })
    // Counts places, found or not. With 4 clips, 1 missing place and 1 clip that cannot be read,
    // the card says 3 of 5 and lists 2 reasons.
    const count = clips.length + missing.length
    for (const { wish, missing: why } of missing)
      missed.push(`${wish}: ${isSilent(why) ? 'keine Untertitel' : 'nichts gefunden'} (${why})`)
    if (clips.length === 0) {
      missed.unshift(`Für keinen der ${count} Plätze wurde ein Clip gefunden.`)
      // Subtitles are blamed only when each missing place failed for that reason alone. The length
      // check is needed because every() is true for an empty list.
      const areSilent = missing.length > 0 && missing.every(({ missing: why }) => isSilent(why))
      throw new Error(
        areSilent
          ? 'Die gefundenen Videos haben keine Untertitel: Was in ihnen gesagt wird, lässt sich nicht lesen.'
          : 'Für die Referenz wurde kein passender Clip auf YouTube gefunden.',
      )
    }
    const read: Read[] = []
    for (const clip of clips) {
      // An unreadable clip becomes null here and a line in missed below; it costs its place, not
      // the turn. clipName gets the number of clips read so far, so a skipped one leaves no gap in
      // the count.
      const file = await fileOnDisk(clip.path).catch(() => null)
      if (file)
        read.push({
          clip,
          file: { path: clip.path, size: file.size ?? 0, name: clipName(clip, read.length) },
        })
      else missed.push(`${clip.wish}: „${clip.title}“ ist nicht lesbar`)
    }
    if (read.length === 0) throw new Error('Die geladenen Clips sind nicht lesbar.')
    const lines = read.map(({ clip }, index) => clipLine(clip, index))
    done(`Clips suchen — ${read.length} von ${count}`, [...lines, ...missed])
    return read
  } catch (error) {
    // The gathered reasons go before the error's own message, which is told when there are none.
    failed(error, 'Clips suchen', missed.length > 0 ? missed : [messageOf(error)])
    throw error
  } finally {
    label('')
  }
}

/** The gateway goes on with statements of others that it has wished for. */
export async function compilationTurn(
  wishes: Record<string, unknown>,
  input: ProWaveInput,
  work: RunWork,
): Promise<ProWaveInput> {
  const read = await findClips(wishes, work)
  const files = read.map(({ file }) => file)
  const names = files.map(({ name }) => name)
  const analyses = await analyseOwn(
    files,
    {
      clip: 'Clips',
      running: 'VDM2-Analyse der Clips',
      each: 'VDM2-Analyse Clip',
      done: `Analyse — ${files.length} Clips (VDM2)`,
      detail: 'Wort-Zeiten jedes Clips für den Schnitt und die Untertitel',
    },
    work.chat,
  )
  // The look above has no optional text, so a failed analysis throws; null does not arrive here,
  // and the empty list merely satisfies the type.
  const targets = analyses ?? []
  // The old input comes first so that what follows overrides it. Reference, links and research are
  // emptied, since they belonged to the earlier videos and not to the clips.
  return {
    ...input,
    ...ANSWERED,
    parentRequestId: typeof wishes.request_id === 'string' ? wishes.request_id : input.parentRequestId,
    uploadRef: null,
    uploadTargets: files,
    uploadNames: names,
    sourceFiles: files,
    sourceUrls: [],
    analyses: { reference: null, targets, target: targets[0] ?? null },
    hasFreshAnalyses: true,
    research: '',
    narration: compilationNote(
      read.map(({ clip }) => clip),
      names,
    ),
    narrationMedia: null,
  }
}
