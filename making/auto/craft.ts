import {
  type CraftDecision,
  type CraftSession,
  craftFonts,
  craftVoices,
  startCraftSession,
} from '@/making/craft'
import { askWorldJson, stoppable } from '@/making/model'
import type { AutoBrief } from './brief'
import type { AutoDeps } from './deps'

interface Asking {
  /** Under which its questions stand. */
  runId: string
  brief: AutoBrief
  deps: Pick<AutoDeps, 'qwen' | 'voiceCatalogue'>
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

function neverAsked(brief: AutoBrief): CraftDecision[] {
  const kinds: (CraftDecision | false)[] = [
    brief.voiceId !== null && 'voice',
    !brief.subtitles && 'text_style',
    isFilm(brief) && 'music',
  ]
  return kinds.filter((kind) => kind !== false)
}

/** Finds out what an order leaves open, and asks; null when the user doesn't want to be asked. */
export function askWhileMaking({ runId, brief, deps, signal, notice }: Asking): CraftSession | null {
  if (!brief.crafting || !deps.qwen) return null
  const transport = stoppable(deps.qwen)
  signal.addEventListener('abort', transport.stop)
  return startCraftSession({
    runId,
    prompt: brief.prompt,
    language: brief.language,
    settled: settledBy(brief),
    skip: neverAsked(brief),
    catalog: craftVoices(deps.voiceCatalogue).then((voices) => ({ fonts: craftFonts(), voices })),
    frame: brief.reference?.thumbnailUrl ?? null,
    askJson: (question) => askWorldJson({ ...question, transport }),
    onAsked({ length }) {
      if (length === 0) return
      const count = length === 1 ? 'Eine Frage' : `${length} Fragen`
      notice(`${count} über dem Eingabefeld — das Video entsteht währenddessen weiter.`)
    },
  })
}
