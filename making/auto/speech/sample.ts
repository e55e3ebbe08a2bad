/*
 * Cuts voice samples for characters out of the reference film, so that they can sound like the
 * people they are modelled on. `copyVoicesOf` matches each character to a person and hands the
 * pair to `cutVoice`, which cuts, then cleans, then purifies the sound, each step working on the
 * file of the one before. A failed cut puts the character on the `missing` list, while failures in
 * the later steps fall back to the last usable file. `tellMusic` reports from the finished copies.
 */
import { messageOf, tenths } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import {
  type Entity,
  findReferencePerson,
  type ReferencePerson,
  referenceVoiceFileName,
} from '@/making/script'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest, VoiceSample } from '../records'

/**
 * `path` is the file of the last step that succeeded, and `sample` describes that same file.
 */
interface Copy {
  character: Entity
  person: ReferencePerson
  path: string
  sample: VoiceSample
  /** Whether the music under it was taken out. */
  music: 'none' | 'removed' | { kept: string }
}

/** One person's voice, without the music under it; `isPure` also takes out what others say in between. */
async function cutVoice(
  { label, voiceClip, voiceAnchor }: ReferencePerson,
  { brief }: AutoVideoManifest,
  { extractAudioAt, tts }: AutoDeps,
  isPure: boolean,
  signal: AbortSignal,
): Promise<Omit<Copy, 'character' | 'person'>> {
  // The caller has to make sure of `voiceClip`, as `copyVoicesOf` does; the reference and its path
  // are taken for granted too.
  const { start, end, seconds, ranges } = voiceClip!
  const reference = brief.reference!
  const film = reference.sourcePath!
  const nameOf = (who: string, length: number, pieces: typeof ranges) =>
    referenceVoiceFileName(reference, who, length, pieces)
  // The name is made from the person, the length and the ranges, so another choice of ranges can
  // be told apart from this one.
  const cut = await extractAudioAt!(film, start, end, { ranges, keepAs: nameOf(label, seconds, ranges) })
  let path = cut
  let music: Copy['music'] = 'none'
  // With its music a voice still serves.
  if (tts?.cleanSample)
    try {
      path = await tts.cleanSample(cut, signal)
      music = 'removed'
    } catch (error) {
      // The reason is kept for `tellMusic`, and `path` still points to the cut with its music.
      music = { kept: messageOf(error) }
    }
  // Says which words of the film the sample was taken by; without a text there is nothing to
  // quote.
  const from = voiceAnchor?.text ? { text: voiceAnchor.text, at: tenths(voiceAnchor.start) } : null
  const sample: VoiceSample = { seconds: tenths(seconds), from }
  if (!isPure || !tts?.pureSample) return { path, sample, music }

  // An anchor that ends where it starts, or before, has no sound to cut and is passed over.
  const hasAnchor = voiceAnchor && voiceAnchor.end > voiceAnchor.start
  const anchorName = hasAnchor && nameOf(`${label}anchor`, voiceAnchor.end - voiceAnchor.start, [voiceAnchor])
  const anchorPath = anchorName
    ? await extractAudioAt!(film, voiceAnchor!.start, voiceAnchor!.end, { keepAs: anchorName }).catch(
        () => '',
      )
    : ''
  // Without an anchor the purifying is tried all the same. If it fails or yields no path, the
  // sample from the step before is returned.
  const pure = await tts.pureSample(path, anchorPath ? { anchorPath } : {}).catch(() => null)
  if (!pure?.path) return { path, sample, music }
  const { totalS, kept, dropped, match } = pure
  return {
    path: pure.path,
    music,
    sample: { ...sample, seconds: tenths(pure.seconds ?? seconds), totalS, kept, dropped, match },
  }
}

/** What became of the music in the film that the voices come from. */
export function tellMusic(copies: readonly Copy[], { tell }: Pick<AutoDeps, 'tell'>): void {
  // Copies whose music is `none` appear in neither message, since no cleaning was tried on them.
  const cleaned = copies.filter(({ music }) => music === 'removed').map(({ character }) => character.name)
  if (cleaned.length > 0) {
    const samples = cleaned.length === 1 ? 'einer Stimmprobe' : `${cleaned.length} Stimmproben`
    tell({ phase: 'reference', message: `Musik aus ${samples} entfernt: ${cleaned.join(', ')}.` })
  }
  for (const { character, music } of copies)
    if (typeof music === 'object')
      tell({
        phase: 'warning',
        message: `${character.name}: Musik nicht aus der Stimmprobe entfernt — ${music.kept} (die Probe wird so verwendet)`,
      })
}

/** Cuts the voices of those who play the characters out of the reference film; `missing` says who has none, and why. */
export async function copyVoicesOf(
  characters: readonly Entity[],
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
  { isPure = false } = {},
): Promise<{ copies: Copy[]; missing: string[] }> {
  const run = ctl.state()
  const people = run.referenceStyle?.story?.people ?? []
  const copies: Copy[] = []
  const missing: string[] = []
  for (const character of characters) {
    const { name, figure } = character
    // The order of the tests below matters: each reason assumes that the ones before it don't
    // apply, and the last branch relies on a `voiceClip`.
    const person = findReferencePerson(people, figure)
    if (!figure) missing.push(`${name}: spielt keine Person der Vorlage`)
    else if (!person) missing.push(`${name}: „${figure}“ gibt es in der Vorlage nicht`)
    else if (!person.voiceClip)
      missing.push(`${name} (${person.name}): spricht in der Vorlage nirgends erkennbar`)
    else
      try {
        copies.push({ character, person, ...(await cutVoice(person, run, deps, isPure, ctl.signal)) })
      } catch (error) {
        // One person's failed cut doesn't cost the others their voices.
        missing.push(`${name} (${person.name}): Ton nicht geschnitten — ${messageOf(error)}`)
      }
    // The `catch` above also swallows an error that comes from stopping, so the stop is checked
    // after each character.
    ctl.throwIfStopped()
  }
  return { copies, missing }
}
