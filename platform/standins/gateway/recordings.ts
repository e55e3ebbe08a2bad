import type { GatewayEvent } from './types'

interface Cut {
  requestId: string
  /** The plan, in lines. */
  instruction: string
  /** Names of the videos that are cut. */
  targets?: readonly string[]
  /** Beside the plan's text. */
  more?: Record<string, unknown>
}

const MARKDOWN = '# Analyse\n\nRuhige Einstellungen, ein Sprecher.'

/** What a cut sounds like from its first event to its last, in the order in which the service works. */
export function recordedCut(cut: Cut): GatewayEvent[] {
  const { requestId, instruction, targets = ['target.mp4'], more = {} } = cut
  const id = { request_id: requestId }
  return [
    { event: 'prompt_expanded', data: { expanded_prompt: 'Schneide die Videos wie die Vorlage.' } },
    { event: 'reference_analyzed', data: { ...id, analysis: { deep_analysis_markdown: MARKDOWN } } },
    ...targets.map((filename, index) => ({
      event: 'target_analyzed',
      data: {
        ...id,
        index: index + 1,
        of: targets.length,
        filename,
        analysis: { deep_analysis_markdown: MARKDOWN },
      },
    })),
    {
      event: 'video_type',
      data: { label_de: 'Vlog', length_class: 'short_form', type: 'vlog', keys: ['vlog'] },
    },
    { event: 'editing_plan', data: { plan: instruction, summary: 'Drei ruhige Einstellungen' } },
    { event: 'plan_ready', data: { ...id, instruction, ...more } },
  ]
}
