/*
 * Looks on the disk for the recordings behind copied voices and returns the voice maps without
 * those whose file is gone, leaving it to the caller to store them.
 */
import { without } from '@/common/basics'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'

/** Whoever sounded like a recording that is gone gets another voice. */
export async function withoutLostCopies(
  run: AutoVideoManifest,
  { fs, tell }: Pick<AutoDeps, 'fs' | 'tell'>,
): Promise<Pick<AutoVideoManifest, 'voices' | 'designedVoices' | 'voiceSamples'>> {
  const { voices = {}, designedVoices = {}, voiceSamples } = run
  const lost = new Set<string>()
  // Where both maps know an id, the entry in `voices` is the one that is checked, but a loss
  // removes the id from all maps.
  for (const [id, voice] of Object.entries({ ...designedVoices, ...voices })) {
    const path = 'refAudio' in voice && voice.refAudio
    // A voice is lost on a clear `false` alone: without `fs`, or when the check itself fails, it
    // stays.
    if (!path || (await fs?.exists(path).catch(() => true)) !== false) continue
    lost.add(id)
    const name = run.storyboard?.entities.find((entity) => entity.id === id)?.name
    if (name)
      tell({
        phase: 'warning',
        message: `Die kopierte Stimme für „${name}“ fehlt auf der Festplatte (${path}) — es spricht die Katalogstimme.`,
      })
  }
  return {
    voices: without(voices, lost),
    designedVoices: without(designedVoices, lost),
    ...(voiceSamples && { voiceSamples: without(voiceSamples, lost) }),
  }
}
