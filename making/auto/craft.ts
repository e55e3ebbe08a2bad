import {
  answeredBefore,
  type CraftDecision,
  type CraftSession,
  craftFonts,
  craftVoices,
  isAllAnswered,
  startCraftSession,
} from '@/making/craft'
import { askWorldJson, stoppable } from '@/making/model'
import { wantsNoWords } from '@/making/script'
import type { AutoBrief } from './brief'
import type { AutoDeps } from './deps'
import { factsOf } from './facts'
import type { AutoVideoManifest } from './records'
import { likelyVideoEngine } from './setup/engines'
import { providerAllowed } from './setup/form'

interface Asking {
  /** Under which its questions stand. */
  runId: string
  run: AutoVideoManifest
  deps: Pick<AutoDeps, 'qwen' | 'voiceCatalogue' | 'hasKey'>
  signal: AbortSignal
  notice(text: string): void
}

const isFilm = ({ reference }: AutoBrief) => reference?.kind === 'video'

const settledBy = (brief: AutoBrief): string[] => [
  ...(brief.voiceId ? ['The narrator voice is chosen.'] : []),
  ...(isFilm(brief) ? ['A reference video is attached: the look and the music follow it.'] : []),
  ...(brief.subtitles ? [] : ['No text is shown on screen.']),
  `The video is ${brief.targetSeconds} seconds long, format ${brief.ratioId}.`,
]

function askedFor(run: AutoVideoManifest, deps: Pick<AutoDeps, 'hasKey'>): Record<CraftDecision, boolean> {
  const { brief } = run
  const engine = likelyVideoEngine(run, deps)
  const { hasOwnVoice } = factsOf({ ...run, engineId: engine?.id ?? null })
  return {
    // The run may have gone on from there already.
    topic: !run.steps?.done.includes('ask-topic'),
    voice: brief.voiceId === null && !hasOwnVoice && !wantsNoWords(brief),
    // What was answered for the film as it was ordered before still holds.
    text_style: brief.subtitles && !brief.subtitleStyle.fontFamily,
    // Clips that come with their own sound get no music.
    music: brief.musicWord === undefined && !isFilm(brief) && !engine?.nativeAudio && !engine?.ownSound,
  }
}

/** Finds out what an order leaves open, and asks; null when the user doesn't want to be asked. */
export function askWhileMaking({ runId, run, deps, signal, notice }: Asking): CraftSession | null {
  const { brief, answers, storyboard } = run
  if (answers && (isAllAnswered(answers) || !deps.qwen)) return answeredBefore(answers)
  if (!brief.crafting || !deps.qwen || (!answers && storyboard)) return null
  const transport = stoppable(deps.qwen, signal)
  return startCraftSession({
    runId,
    prompt: brief.prompt,
    language: brief.language,
    settled: settledBy(brief),
    asks: askedFor(run, deps),
    catalog: craftVoices(deps.voiceCatalogue, brief.language).then((voices) => ({
      fonts: craftFonts(),
      voices: voices.filter(({ provider }) => providerAllowed(provider, brief.voiceSource)),
    })),
    frame: brief.reference?.thumbnailUrl ?? null,
    before: answers,
    askJson: (question) => askWorldJson({ ...question, transport }),
    onAsked: (questions) =>
      notice(`${questions} über dem Eingabefeld — das Video entsteht währenddessen weiter.`),
  })
}
