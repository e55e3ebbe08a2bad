import { messageOf } from '@/common/basics'
import { fnv1aHash32 } from '@/common/hash'
import { languageName } from '@/common/speech'
import { voiceDesignPrompt } from '@/common/voices'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'
import { undesigned } from './lines'

const LONGEST_NAME = 100

/** Makes voices for the characters of a series; who has one keeps it in every episode. */
export async function designVoices(
  { designVoice, tell }: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<void> {
  if (!designVoice) return
  const run = ctl.state()
  const { storyboard, brief, series } = run
  const language = languageName(brief.language)
  const world = [storyboard!.styleBible.look, series?.premise].filter(Boolean).join('; ')
  const title = series?.title || brief.prompt.slice(0, 30) || 'Serie'
  for (const character of undesigned(run)) {
    ctl.throwIfStopped()
    const { id } = character
    const description = voiceDesignPrompt(character, { language, world })
    const name = `${character.name} (${title})`.slice(0, LONGEST_NAME)
    try {
      const seed = fnv1aHash32(`${storyboard!.id}::${id}::voice`)
      const { voiceId } = await designVoice(description, { name, seed })
      const voice = {
        voiceId,
        provider: 'elevenlabs',
        name,
        description,
        designedAt: new Date().toISOString(),
      }
      await ctl.keep(({ designedVoices }) => ({ designedVoices: { ...designedVoices, [id]: voice } }))
    } catch (error) {
      ctl.throwIfStopped()
      tell({
        phase: 'warning',
        message: `Stimmen konnten nicht für die Figuren entworfen werden (${messageOf(error)}) — Bibliotheksstimmen werden genommen.`,
      })
      return
    }
  }
}
