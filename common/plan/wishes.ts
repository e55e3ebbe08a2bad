import { isRecord } from '@/common/basics'
import type { Draft, Effect } from './draft'
import { makingRoom } from './old'
import { placeIn } from './place'
import type { PlanLine } from './read'
import { unreadable } from './unfit'

function recordIn(text: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text)
    if (isRecord(value)) return value
  } catch {}
  throw unreadable()
}

export function captionLine({ rest }: PlanLine, draft: Draft): Effect {
  const captionRequest = recordIn(rest)
  const track = draft.state.tracks.find(({ type, name }) => type === 'text' && /untertitel/i.test(name))
  return { actions: makingRoom(draft, track ?? null), requests: { captionRequest } }
}

export const endingLine = ({ rest }: PlanLine): Effect => ({ requests: { endingRequest: recordIn(rest) } })

export function graphicLine({ raw, names: [name = ''], rest }: PlanLine): Effect {
  const { track, at, length, text } = placeIn(rest)
  if (at === undefined || !length || !text) throw unreadable()
  const cut = text.search(/,\s*style:/i)
  const description = (cut < 0 ? text : text.slice(0, cut)).trim()
  const style = cut < 0 ? '' : text.slice(text.indexOf(':', cut) + 1).trim()
  const graphic = { name, track: track || 'Inserts', atS: at, seconds: length, description, style, raw }
  return { requests: { grafikRequests: [graphic] } }
}

const fileIn = ({ rest }: PlanLine): string => {
  if (!rest.trim()) throw unreadable()
  return rest.trim()
}
export const thumbnailLine = (line: PlanLine): Effect => ({
  requests: { thumbnailRequest: { file: fileIn(line) } },
})
export const fileLine = (line: PlanLine): Effect => ({ requests: { deliveryFile: fileIn(line) } })
