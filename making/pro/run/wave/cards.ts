import { isRecord, textIn } from '@/common/basics'
import type { PlanReady } from '@/making/pro/plan'
import { clearedTracks } from '@/making/pro/plan/text'
import type { RenderedVideo } from '@/making/pro/render'
import type { Card, RunChat } from '../progress'

type Data = Record<string, unknown>

const LABELS: Readonly<Record<string, string>> = {
  prompt_expanded: 'Schritt 1 — Prompt erweitern',
  reference_analyzed: 'Schritt 2 — Referenz analysiert',
  target_analyzed: 'Schritt 3 — Target analysiert',
  editing_plan: 'Schritt 4 — Schnittplan',
}

export function stepCardLabel(event: string, data: Data): string {
  const label = LABELS[event] ?? event
  if (event === 'prompt_expanded') return data.skipped === true ? `${label} — übersprungen` : label
  if (event !== 'target_analyzed') return label
  const { index, of, filename, reused } = data
  const parts = [Number(of) > 1 && `${index ?? '?'} von ${of}`, textIn(filename)].filter(Boolean)
  return `${label}${parts.length > 0 ? ` (${parts.join(': ')})` : ''}${reused ? ' · wiederverwendet' : ''}`
}

export function stepCardText(event: string, data: Data): string {
  if (event === 'prompt_expanded') return data.skipped === true ? '' : textIn(data.expanded_prompt)
  if (event.endsWith('_analyzed') && isRecord(data.analysis))
    return textIn(data.analysis.deep_analysis_markdown)
  if (event !== 'editing_plan') return ''
  return textIn(data.plan) || (isRecord(data.plan) ? textIn(data.plan.summary) : '')
}

const LENGTHS: Readonly<Record<string, string>> = { short_form: 'Kurzform', long_form: 'Langform' }

/** What kind of film it becomes; empty when nobody says. */
export function videoTypeLine({ label_de, length_class, type }: Data): string {
  const parts = [LENGTHS[textIn(length_class)], textIn(type)].filter(Boolean)
  const text = textIn(label_de) || parts.join(' · ')
  return text && `Videotyp: ${text}`
}

/** What the plan does to the cut that is there, and what the gateway has decided by itself. */
export function decisionsCard(plan: PlanReady): Card | null {
  const { decisions } = plan
  const cleared = clearedTracks(plan)
  const decided = Object.entries(decisions ?? {}).map(([name, value]) => `${name} = ${String(value)}`)
  const lines = [
    cleared.length > 0 &&
      `${cleared.join(' und ')} ${cleared.length > 1 ? 'werden' : 'wird'} geleert, bevor der neue Schnitt gebaut wird.`,
    decided.length > 0 && `Entschieden: ${decided.join(' · ')}`,
  ].filter((line) => line !== false)
  if (lines.length === 0) return null
  const title = cleared.length > 0 ? 'Phase 0 — bestehende Schnitte' : 'Entscheidungen des Gateways'
  return { role: 'pro_warning', title, message: lines.join('\n') }
}

export function tellDropped(chat: RunChat, lines: readonly string[], rest = '') {
  if (lines.length === 0) return
  const list = lines.map((line) => `  ${line}`).join('\n')
  chat.card({
    role: 'pro_warning',
    title: `${lines.length} Planzeile(n) ohne Wirkung`,
    message: `Diese Zeilen wurden nicht in Schnitte übersetzt:\n${list}${rest && `\n\n${rest}`}`,
  })
}

export const videoFields = (video: RenderedVideo | null) => ({
  videoUrl: video?.videoUrl ?? null,
  outputPath: video?.outputPath ?? null,
  downloadName: video?.downloadName,
  sizeMb: video?.sizeMb ?? null,
  engineNotice: video?.engineNotice ?? null,
})
