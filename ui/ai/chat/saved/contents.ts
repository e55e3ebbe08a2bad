import { isRecord, jsonOrNull, messageOf } from '@/common/basics'
import { analysisText, readSavedText, type SavedItem, styleDataWithoutWords } from '@/making/chat/saved'

/** Everything that a saved item holds; what can't be read is missing. */
export async function readContents({ id, summary, ...item }: SavedItem) {
  const read = (which: Parameters<typeof readSavedText>[1]) =>
    readSavedText(id, which).catch((error) => {
      console.warn('[Gespeichert]', which, messageOf(error))
      return null
    })
  const [text, payload, reference, targets] = await Promise.all([
    read('summary'),
    read('payload'),
    item.hasReference ? read('reference') : null,
    item.hasTargets ? read('targets') : null,
  ])
  const list = jsonOrNull(targets)
  return {
    summary: text ?? summary,
    payload: jsonOrNull(payload),
    reference: jsonOrNull(reference),
    targets: Array.isArray(list) ? list : [],
  }
}
export type SavedContents = Awaited<ReturnType<typeof readContents>>

/** The readable parts of an item, one tab each. */
export function textTabs({ kind }: SavedItem, contents: SavedContents): { label: string; text: string }[] {
  const { summary, payload, reference, targets } = contents
  if (kind === 'editing_style') return [{ label: 'Schnittstil', text: summary }]
  if (kind !== 'editing_plan') return [{ label: 'Analyse', text: analysisText(payload) || summary }]
  const plan = isRecord(payload) && isRecord(payload.editing_plan) ? payload.editing_plan.plan : null
  return [
    { label: 'Schnittplan', text: typeof plan === 'string' ? plan : summary },
    ...(reference ? [{ label: 'Referenz-Analyse', text: analysisText(reference) }] : []),
    ...targets.map((target, index) => ({
      label: targets.length > 1 ? `Ziel-Analyse ${index + 1}` : 'Ziel-Analyse',
      text: analysisText(target),
    })),
  ]
}

const PAYLOAD_LABELS: Readonly<Record<string, string>> = {
  editing_plan: 'Schnittplan (alle Daten)',
  editing_style: 'Schnittstil (alle Daten, ohne Text der Referenz)',
}

export function dataSections({ kind }: SavedItem, { payload, reference, targets }: SavedContents) {
  const shown = kind === 'editing_style' ? styleDataWithoutWords : (value: unknown) => value
  return [
    { label: PAYLOAD_LABELS[kind] ?? 'Analyse (alle Daten)', data: shown(payload) },
    { label: 'Referenz-Analyse (alle Daten)', data: shown(reference) },
    ...targets.map((data, index) => ({ label: `Ziel-Analyse ${index + 1} (alle Daten)`, data })),
  ]
}
