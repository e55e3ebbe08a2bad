import { withComma } from '@/common/basics'
import { inWords } from '@/common/reasons'
import type { StepControl } from '@/making/runs'
import type { ReferenceStory } from '@/making/script'
import type { AutoDeps, FrameOptions } from '../../deps'
import { factsOf, reducedSize } from '../../facts'
import { withoutEnd } from '../../prompts/words'
import type { AutoVideoManifest } from '../../records'

const NO_STORY: ReferenceStory = {
  text: '',
  sceneCount: 0,
  durationS: 0,
  people: [],
  transcriptChars: 0,
  transcriptLines: [],
  turns: [],
  sceneFrames: [],
  candidateTimes: [],
  shots: [],
}

/** Darker pictures show nothing that could be drawn after them. */
const DARKEST = 30

export const atSecond = (t: number): string => `${withComma(t, 1)} s`

/** What keeps a film from being followed in its pictures; null when it can. */
export function reasonAgainst({ brief, referenceStyle }: AutoVideoManifest, deps: AutoDeps): string | null {
  if (!referenceStyle?.story && !referenceStyle?.isOnlyLook)
    return 'die Analyse der Vorlage hat keine Geschichte (Personen, Szenen) geliefert'
  if (!brief.reference?.sourcePath) return 'die Vorlage hat keinen Dateipfad mehr (bitte neu anhängen)'
  return deps.extractFrameAt ? null : 'diese App-Version kann keine Bilder aus Videos schneiden'
}

export function openFilm(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>) {
  const run = ctl.state()
  if (reasonAgainst(run, deps)) return null
  const path = run.brief.reference!.sourcePath
  return {
    deps,
    ctl,
    /** Says what will be drawn after it. */
    tell: (message: string) => deps.tell({ phase: 'packs', status: 'reference', message }),
    story: run.referenceStyle!.story ?? NO_STORY,
    /** Of pictures that are no faces. */
    size: reducedSize(factsOf(run).ratio),
    /** Null, with a note on why, when there is no good picture at that moment. */
    async frameAt(
      t: number,
      about: string,
      notes: string[],
      { isLit, ...options }: FrameOptions & { isLit?: boolean } = {},
    ) {
      ctl.throwIfStopped()
      try {
        const frame = await deps.extractFrameAt!(path, t, options)
        if (!frame.base64) {
          notes.push(`${about}: kein Bild`)
          return null
        }
        const measured = isLit ? await deps.measureStill?.(frame).catch(() => null) : null
        if (!measured || measured.mean >= DARKEST) return frame
        notes.push(`${about}: zu dunkel`)
      } catch (error) {
        ctl.throwIfStopped()
        notes.push(`${about}: ${withoutEnd(inWords(error))}`)
      }
      return null
    },
  }
}

export type Film = NonNullable<ReturnType<typeof openFilm>>
