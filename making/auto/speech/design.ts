/*
 * Has a voice made from a description for each character that still needs one. The description
 * joins the character with the look and premise of the film, and the seed comes from ids, so the
 * same request is repeated with the same seed. Voices are made one after another and each is
 * stored at once; the first failure ends the step with a warning instead of the run.
 */
import { fnv1aHash32 } from '@/common/hash'
import { languageName } from '@/common/speech'
import { voiceDesignPrompt } from '@/common/voices'
import type { StepControl } from '@/making/runs'
import { EMPTY_STYLE, type Entity } from '@/making/script'
import { failureInWords } from '@/making/world/services'
import type { AutoDeps } from '../deps'
import { cleanStyleText } from '../prompts/look'
import type { AutoVideoManifest } from '../records'
import { undesigned } from './lines'

const LONGEST_NAME = 100

interface Wish {
  /** What the user wants of the voice. */
  note?: string
  /** Each gives another voice. */
  round?: number
}

export async function designedVoice(
  character: Entity,
  { storyboard, brief, series }: Pick<AutoVideoManifest, 'storyboard' | 'brief' | 'series'>,
  designVoice: NonNullable<AutoDeps['designVoice']>,
  { note, round = 0 }: Wish = {},
): Promise<NonNullable<AutoVideoManifest['designedVoices']>[string]> {
  const language = languageName(brief.language)
  // A voice with scratches and grain would be a bad recording.
  const look = cleanStyleText({ ...EMPTY_STYLE, look: storyboard!.styleBible.look })
  const world = [look, series?.premise].filter(Boolean).join('; ')
  // An empty title or prompt also falls through to the next choice.
  const title = series?.title || brief.prompt.slice(0, 30) || 'Serie'
  const voiceQuality = [note, character.voiceQuality].filter(Boolean).join('; ')
  const description = voiceDesignPrompt({ ...character, voiceQuality }, { language, world })
  // Cut after the title is added, so a name that is too long loses the end of its title first.
  const name = `${character.name} (${title})`.slice(0, LONGEST_NAME)
  // Round 0 leaves the text as "s::lea::voice", round 2 makes it "s::lea::voice#2" and so another
  // seed. A note changes the description but not the seed.
  const seed = fnv1aHash32(`${storyboard!.id}::${character.id}::voice${round > 0 ? `#${round}` : ''}`)
  const { voiceId } = await designVoice(description, { name, seed })
  return { voiceId, provider: 'elevenlabs', name, description, designedAt: new Date().toISOString() }
}

/** Makes voices for the characters of a series; who has one keeps it in every episode. */
export async function designVoices(
  { designVoice, tell }: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<void> {
  if (!designVoice) return
  const run = ctl.state()
  for (const character of undesigned(run)) {
    ctl.throwIfStopped()
    try {
      const voice = await designedVoice(character, run, designVoice)
      // Stored one by one, so a later stop or failure doesn't lose the voices made before it.
      await ctl.keep(({ designedVoices }) => ({
        designedVoices: { ...designedVoices, [character.id]: voice },
      }))
    } catch (error) {
      // A stop can surface as an error from the call. Checked first, it ends the run and isn't
      // reported as a failed voice.
      ctl.throwIfStopped()
      tell({
        phase: 'warning',
        message: `Stimmen konnten nicht für die Figuren entworfen werden (${failureInWords(error).replace(/\.$/, '')}) — Bibliotheksstimmen werden genommen.`,
      })
      return
    }
  }
}
