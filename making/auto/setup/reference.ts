import { messageOf, textIn } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import { referenceStyleLine } from '@/making/script'
import type { AutoBrief } from '../brief'
import type { AutoDeps, Listening } from '../deps'
import { RunFault } from '../events'
import type { MixReading, ReferenceStyle } from '../records'
import { referenceStyleNotice } from '../reference'
import { releaseEngines } from '../room'

const FOOTAGE = { kind: 'video', name: 'Angehängte Videos' }

const listening = ({ tell }: AutoDeps, { signal }: StepControl): Listening => ({
  signal,
  onEvent: ({ summary, progress }) =>
    tell({ phase: 'analyse', status: 'running', done: 0, total: 1, summary, progress }),
})

/** The look and the story of the film that the new one is made after. */
export async function readReference(
  reference: NonNullable<AutoBrief['reference']>,
  deps: AutoDeps,
  ctl: StepControl,
): Promise<ReferenceStyle> {
  const { tell, resolveReferenceStyle } = deps
  if (!resolveReferenceStyle)
    throw new RunFault(
      'Die Referenz kann in dieser Umgebung nicht gelesen werden — wähle stattdessen einen Stil.',
      { faultCode: 'reference' },
    )
  tell({ phase: 'analyse', status: 'running', done: 0, total: 1, title: reference.name })
  await releaseEngines(deps, ctl)
  try {
    const style = await resolveReferenceStyle(reference, listening(deps, ctl))
    const notice = referenceStyleNotice(style)
    tell({ phase: 'analyse', status: 'done', done: 1, total: 1, engine: style.engine, notice })
    const line = referenceStyleLine(style.rhythm)
    if (line) tell({ phase: 'warning', level: 'info', message: `Die Referenz wird nachgeahmt: ${line}.` })
    return style
  } catch (error) {
    ctl.throwIfStopped()
    throw new RunFault(`Die Referenz konnte nicht gelesen werden: ${messageOf(error)}`, {
      faultCode: 'reference',
    })
  }
}

/** What is said in the footage that the user has attached; the film can do without. */
export async function readMix(
  brief: AutoBrief,
  deps: AutoDeps,
  ctl: StepControl,
): Promise<MixReading | null> {
  const { tell, resolveMix } = deps
  if (!brief.mix || !resolveMix) return null
  tell({ phase: 'analyse', status: 'running', done: 0, total: 1, title: FOOTAGE.name })
  await releaseEngines(deps, ctl)
  try {
    const mix = await resolveMix(brief, listening(deps, ctl))
    if (mix) tell({ phase: 'analyse', status: 'done', done: 1, total: 1 })
    return mix
  } catch (error) {
    ctl.throwIfStopped()
    tell({
      phase: 'warning',
      message: `Die angehängten Videos konnten nicht gelesen werden (${messageOf(error)}) — das Video entsteht aus dem Prompt.`,
    })
    return null
  }
}

/** The order with what the footage adds to it. */
export function withMix(brief: AutoBrief, mix: MixReading | null): AutoBrief {
  if (!mix) return brief
  const topic = mix.script?.topic
  const subject = mix.said.some(({ text }) => text) ? SAID : textIn(topic)
  return {
    ...brief,
    prompt: brief.prompt.trim() || subject,
    subtitleStyle: { ...mix.subtitleStyle, ...brief.subtitleStyle },
  }
}
const SAID = 'Ein Video über das, was in den angehängten Videos gesagt wird.'
