import { mapValues } from '@/common/basics'
import {
  baseLanguage,
  type CastEntity,
  type CastEntry,
  type CatalogueVoice,
  castVoices,
  fallbackVoice,
  isLocalProvider,
  keepUsableVoices,
  localVoiceCatalog,
  needsExpressiveVoice,
  normalizeGender,
  providerOfVoice,
  type VoiceCast,
  voiceProviderOrder,
} from '@/common/voices'
import { firstVoicedCharacter, spineFor, spokenLines } from '@/making/script'
import type { AutoDeps } from '../deps'
import { factsOf } from '../facts'
import type { AutoVideoManifest } from '../records'
import { providerAllowed } from '../setup/form'

type Voiced = Pick<AutoDeps, 'voiceCatalogue'>

/** Every voice that can speak the film's language now. */
export function voicesAtHand(
  { voiceProviders = {}, brief }: AutoVideoManifest,
  { voiceCatalogue }: Voiced,
  dead: ReadonlySet<string>,
): CatalogueVoice[] {
  const models = mapValues(voiceProviders, ({ ok }) => ({ ready: ok }))
  const language = baseLanguage(brief.language)
  const local = localVoiceCatalog({ models }).filter(({ languages }) => languages.includes(language))
  return [...voiceCatalogue, ...local].filter((voice) => !dead.has(providerOfVoice(voice)))
}

/** Whether a speaker acts, and does not only read. */
export function expressiveIn({ storyboard, brief, ...run }: AutoVideoManifest) {
  const form = spineFor(brief.videoTypeId, { episodeNo: brief.episodeNo }) as { speaker?: string } | null
  const lines = storyboard ? spokenLines(storyboard) : []
  const { dialogue } = factsOf({ brief, ...run }).type
  return (speaker: string) => needsExpressiveVoice(speaker, { lines, form, dialogue })
}

/** Whose voice tells the film: of the one who tells their own story, else as its order asks for it. */
export function tellerOf(run: AutoVideoManifest, deps: Voiced): CastEntity {
  const isOwnStory = factsOf(run).form?.speaker === 'protagonist'
  const protagonist = isOwnStory ? firstVoicedCharacter(run.storyboard!.entities) : null
  const { reading, voiceId } = run.brief
  // Another one that reads in place of the chosen voice sounds like it.
  const chosen = voicesAtHand(run, deps, new Set()).find(({ id }) => id === voiceId)
  const voice = normalizeGender(chosen?.gender) || (reading?.voice ?? '')
  return protagonist ?? { id: 'narrator', voice }
}

/** Who reads: the voice that was ordered, else one of the best service that can speak. */
function narratorOf(
  run: AutoVideoManifest,
  deps: Voiced,
  catalogue: readonly CatalogueVoice[],
  dead: ReadonlySet<string>,
): CastEntry | null {
  const { brief, voices, voiceProviders = {} } = run
  const { language, voiceId, voiceProvider, voiceSource } = brief
  const isUsable = (provider: string) =>
    !dead.has(provider) && voiceProviders[provider]?.ok !== false && providerAllowed(provider, voiceSource)
  const known = voices?.narrator
  if (known && isUsable(known.provider ?? '')) return known
  if (voiceId && isUsable(voiceProvider ?? '')) return { voiceId, provider: voiceProvider ?? undefined }
  const states = Object.fromEntries(Object.entries(voiceProviders).filter(([provider]) => isUsable(provider)))
  const expressive = expressiveIn(run)('narrator')
  const [best] = voiceProviderOrder({ language, expressive, states, allowInstall: false })
  if (!best) return null
  const own = catalogue.filter((voice) => providerOfVoice(voice) === best)
  const voice = fallbackVoice({
    entity: tellerOf(run, deps),
    catalogue: own,
    dead,
    language,
    taken: brief.unwantedVoices,
  })
  // Services have a voice for whoever names none.
  return voice ?? (isLocalProvider(best) ? null : { voiceId: '', provider: best })
}

/** Gives every speaker a voice; who has one keeps it as long as it can speak. */
export function castFilm(run: AutoVideoManifest, deps: Voiced, dead: ReadonlySet<string>): VoiceCast {
  const { storyboard, brief, voiceProviders, designedVoices = {}, voices = {} } = run
  const catalogue = voicesAtHand(run, deps, dead)
  const narrator = narratorOf(run, deps, catalogue, dead)
  const usable = {
    language: brief.language,
    allowed: (provider: string) => providerAllowed(provider, brief.voiceSource),
    dead,
    states: voiceProviders,
  }
  const cast = castVoices({
    storyboard: storyboard!,
    narrator,
    catalogue,
    language: brief.language,
    states: voiceProviders,
    expressiveOf: expressiveIn(run),
    designed: keepUsableVoices(designedVoices, usable),
    protagonistId: tellerOf(run, deps).id,
  })
  const kept = Object.entries(keepUsableVoices(voices, usable)).filter(
    ([id, { refAudio }]) => refAudio || !designedVoices[id],
  )
  return { ...cast, ...(narrator && { narrator }), ...Object.fromEntries(kept) }
}
