/*
 * Builds the German lines that tell the user what an analysis did, reused or planned, and warns of
 * a reference that looks like a mistake. The functions are pure: they take analyses, a plan or
 * video facts and return text, and leave the showing to their callers. Targets are named in one
 * place, so that a video has the same name in progress, reuse and plan lines.
 */
import type { Analysed, Analyses } from '../director'
import { clockDuration } from '../progress'

const STAGE_LABELS: Readonly<Record<string, string>> = {
  shots: 'Schnitte',
  asr: 'Sprache',
  speakers: 'Stimmen',
  faces: 'Gesichter',
  ocr: 'Text im Bild',
  typography: 'Schriften',
  music: 'Musik',
  scene: 'Szenen',
  depth: 'Tiefe',
  detect: 'Objekte',
  align: 'Wort-Zeiten',
  captions: 'Bildbeschreibungen',
  motion: 'Bewegung',
  audio: 'Ton',
}

/**
 * A stage without a label shows up under its own key instead of vanishing.
 */
const labelled = (stages: readonly string[]) => stages.map((stage) => STAGE_LABELS[stage] ?? stage).join(', ')

/**
 * The number appears only if there are several targets; index 0 of 2 gives "Target 1".
 */
export const targetName = (index: number, count: number) => (count > 1 ? `Target ${index + 1}` : 'Target')

function reuseLine(label: string, analysed: Analysed | null): string {
  const { stagesPlanned = [], reusedStages = [] } = analysed?.record?.run ?? {}
  const planned = stagesPlanned.filter((stage) => stage !== 'probe')
  // Without a fresh run behind it there is nothing to split into old and new. The probe stage does
  // not count, so a run that planned just that reads as finished too.
  if (!analysed || analysed.kept || planned.length === 0) return `${label}: fertige Analyse`
  // Planned probe, shots and ocr with shots reused gives "wiederverwendet Schnitte · neu für
  // diesen Prompt Text im Bild".
  const reused = planned.filter((stage) => reusedStages.includes(stage))
  const fresh = planned.filter((stage) => !reusedStages.includes(stage))
  const before = reused.length > 0 ? `wiederverwendet ${labelled(reused)}` : 'nichts wiederverwendet'
  return `${label}: ${before} · ${fresh.length > 0 ? `neu für diesen Prompt ${labelled(fresh)}` : 'nichts neu'}`
}

/** What a follow-up had to find out, and what was known. */
export const reuseNotice = ({ reference, targets }: Pick<Analyses, 'reference' | 'targets'>): string =>
  [
    'Neue Analyse nur für das, was der neue Prompt braucht:',
    reuseLine('Referenz', reference),
    ...targets.map((target, index) => reuseLine(targetName(index, targets.length), target)),
  ].join('\n')

interface PlanOfAnalysis {
  kind?: string
  kind_why?: string
  reference?: { why?: string } | null
  targets?: readonly ({ why?: string } | null)[]
}

export function analysisPlanLines(plan: PlanOfAnalysis | null | undefined, targets: number): string[] {
  if (!plan) return ['Alles analysiert (kein Analyseplan vom Gateway).']
  const { kind, kind_why: why, reference } = plan
  // Parts without a reason are left out. The index is that of the unfiltered list, so a target
  // keeps its number when the one before it has no reason.
  return [
    ...(kind ? [`Art des Referenzvideos: ${kind}${why ? ` — ${why}` : ''}`] : []),
    ...(reference?.why ? [`Referenz: ${reference.why}`] : []),
    ...(plan.targets ?? []).flatMap((target, index) =>
      target?.why ? [`${targetName(index, targets)}: ${target.why}`] : [],
    ),
  ]
}

interface VideoFacts {
  name: string
  size: number
  /** Seconds; 0 when it is not known. */
  duration: number
}

const LONG_S = 900

/** Warns of a reference that was probably taken by mistake; null when nothing speaks for that. */
export function referenceCheck(reference: VideoFacts | null, targets: readonly VideoFacts[]): string | null {
  if (!reference || targets.length === 0) return null
  // Size and name must both match, and size 0 stands for unknown, so two files of unknown size are
  // not taken for the same one.
  const isSame = targets.some(
    ({ size, name }) => size > 0 && size === reference.size && name === reference.name,
  )
  const longest = Math.max(...targets.map(({ duration }) => duration))
  const areKnown = reference.duration > 0 && longest > 0
  // Both limits must be passed. With a longest target of 300 s, a reference of 1000 s is over 900
  // on both counts and warns; with one of 400 s it stays below 1200 and does not.
  const isLong = areKnown && reference.duration > 3 * longest && reference.duration > LONG_S
  if (!isSame && !isLong) return null
  const time = (seconds: number) => clockDuration(seconds * 1000)
  const lengths = `die Referenz ist ${time(reference.duration)} lang, das längste Ziel ${time(longest)}`
  // The lengths are told if both are known. Otherwise the warning can only have come from the same
  // file, so that is what it says.
  const what = areKnown
    ? `${lengths}${isSame ? ' — und es ist dasselbe Video wie ein Ziel' : ''}`
    : 'die Referenz und ein Ziel sind dasselbe Video'
  return `Achtung: ${what}. Ist die Referenz richtig? Die Referenz wird vollständig analysiert, das dauert bei einem langen Video Stunden.`
}
