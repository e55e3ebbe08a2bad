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

interface Copy {
  character: Entity
  person: ReferencePerson
  path: string
  sample: VoiceSample
}

/** One person's voice, without the music under it; `isPure` also takes out what others say in between. */
async function cutVoice(
  { label, voiceClip, voiceAnchor }: ReferencePerson,
  { brief }: AutoVideoManifest,
  { extractAudioAt, tts }: AutoDeps,
  isPure: boolean,
  signal: AbortSignal,
): Promise<Pick<Copy, 'path' | 'sample'>> {
  const { start, end, seconds, ranges } = voiceClip!
  const reference = brief.reference!
  const film = reference.sourcePath!
  const nameOf = (who: string, length: number, pieces: typeof ranges) =>
    referenceVoiceFileName(reference, who, length, pieces)
  const cut = await extractAudioAt!(film, start, end, { ranges, keepAs: nameOf(label, seconds, ranges) })
  // With its music a voice still serves.
  const path = (await tts?.cleanSample?.(cut, signal).catch(() => null)) || cut
  const from = voiceAnchor?.text ? { text: voiceAnchor.text, at: tenths(voiceAnchor.start) } : null
  const sample: VoiceSample = { seconds: tenths(seconds), from }
  if (!isPure || !tts?.pureSample) return { path, sample }

  const hasAnchor = voiceAnchor && voiceAnchor.end > voiceAnchor.start
  const anchorName = hasAnchor && nameOf(`${label}anchor`, voiceAnchor.end - voiceAnchor.start, [voiceAnchor])
  const anchorPath = anchorName
    ? await extractAudioAt!(film, voiceAnchor!.start, voiceAnchor!.end, { keepAs: anchorName }).catch(
        () => '',
      )
    : ''
  const pure = await tts.pureSample(path, anchorPath ? { anchorPath } : {}).catch(() => null)
  if (!pure?.path) return { path, sample }
  const { totalS, kept, dropped, match } = pure
  return {
    path: pure.path,
    sample: { ...sample, seconds: tenths(pure.seconds ?? seconds), totalS, kept, dropped, match },
  }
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
    const person = findReferencePerson(people, figure)
    if (!figure) missing.push(`${name}: spielt keine Person der Vorlage`)
    else if (!person) missing.push(`${name}: „${figure}“ gibt es in der Vorlage nicht`)
    else if (!person.voiceClip)
      missing.push(`${name} (${person.name}): spricht in der Vorlage nirgends erkennbar`)
    else
      try {
        copies.push({ character, person, ...(await cutVoice(person, run, deps, isPure, ctl.signal)) })
      } catch (error) {
        missing.push(`${name} (${person.name}): Ton nicht geschnitten — ${messageOf(error)}`)
      }
    ctl.throwIfStopped()
  }
  return { copies, missing }
}
