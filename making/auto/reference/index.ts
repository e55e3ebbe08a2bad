import type { Vdm2Record } from '@/common/analysis'
import { isRecord, messageOf } from '@/common/basics'
import { analysisBridge, analyzeClipLocal } from '@/making/analysis'
import { loadSavedAnalysisText } from '@/making/chat/saved'
import { measureReferenceStyle, referenceStoryFromAnalysis } from '@/making/script'
import type { AutoBrief } from '../brief'
import type { AutoDeps, Listening } from '../deps'
import type { MixReading, ReferenceStyle } from '../records'
import { lookFramesOf } from './frames'
import { type AskAboutPictures, contentOf, lookOf } from './look'

type Reference = NonNullable<AutoBrief['reference']>
type Tell = AutoDeps['tell']

const ONLY_LOOK =
  'Ohne die Videoanalyse folgt der Film nur dem Look der Referenz, nicht ihrem Schnitt und ihrer Geschichte. Einrichten kannst du sie im Menü eines Videos unter „Analysieren“.'

/** How the film is cut and what happens in it; null for pictures, and where nothing can analyse it. */
async function recordOf(
  { kind, saved, sourcePath }: Reference,
  { signal, onEvent }: Listening,
  tell: Tell,
): Promise<{ record: Vdm2Record | unknown; engine: string } | null> {
  if (saved) {
    const { id, kind: savedKind } = saved as { id: string; kind?: string }
    return { record: JSON.parse(await loadSavedAnalysisText({ id, kind: savedKind })), engine: 'gespeichert' }
  }
  if (kind === 'image') return null
  const isReady = await analysisBridge()
    .status()
    .then(
      ({ runtime }) => runtime.isReady,
      () => false,
    )
  if (!isReady) {
    tell({ phase: 'warning', message: ONLY_LOOK })
    return null
  }
  const { record } = await analyzeClipLocal({
    sourcePath,
    signal,
    writeReport: false,
    onEvent: ({ summary, progress }) =>
      onEvent({ stage: 'analyze', summary: summary || 'Die Referenz wird analysiert', progress }),
  })
  signal.throwIfAborted()
  return { record, engine: 'vdm2' }
}

/** Reads references on this computer: their look from pictures, their rhythm and story from the analysis. */
export function referenceReaders(
  ask: AskAboutPictures | null,
  tell: Tell,
): Pick<AutoDeps, 'resolveReferenceStyle' | 'resolveMix'> {
  if (!ask) return {}
  return {
    async resolveReferenceStyle(reference, on): Promise<ReferenceStyle> {
      const analysed = await recordOf(reference, on, tell)
      on.onEvent({ stage: 'style', summary: 'Look wird aus Bildern der Referenz beschrieben' })
      const frames = await lookFramesOf(reference)
      on.signal.throwIfAborted()
      const styleBible = await lookOf(
        frames.map(({ base64 }) => base64),
        ask,
      )
      return {
        styleBible,
        styleMoments: frames.map(({ t }) => ({ t, role: 'look' })),
        category: null,
        writtenBy: 'lokales Modell',
        kind: reference.kind,
        engine: analysed?.engine ?? 'bilder',
        rhythm: analysed && measureReferenceStyle(analysed.record),
        story: analysed && referenceStoryFromAnalysis(analysed.record),
        reference: { ...reference, thumbnailUrl: null },
      }
    },
    async resolveMix({ mix }, on): Promise<MixReading | null> {
      if (!isRecord(mix) || mix.sources.length === 0) return null
      const shown: string[] = []
      for (const { name, kind, sourcePath } of mix.sources) {
        on.signal.throwIfAborted()
        on.onEvent({ stage: 'style', summary: `„${name}“ wird angesehen` })
        try {
          const frames = await lookFramesOf({ kind, sourcePath })
          const content = await contentOf(
            frames.map(({ base64 }) => base64),
            ask,
          )
          if (content) shown.push(`- "${name}": ${content}`)
        } catch (error) {
          tell({ phase: 'warning', message: `„${name}“ konnte nicht angesehen werden: ${messageOf(error)}` })
        }
      }
      if (shown.length === 0) return null
      return {
        script: null,
        said: [],
        context: `The user attached videos of their own; the film belongs to what they show:\n${shown.join('\n')}`,
        subtitleStyle: {},
        musicWord: '',
        ratioId: null,
      }
    },
  }
}
