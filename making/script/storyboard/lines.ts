import { isRecord } from '@/common/basics'
import { deliveryTags } from '@/common/speech'
import type { Entity, NarrationLine } from '../records'
import { meantIn } from '../words/characters'
import { clampNumber, cleanText, memberOf, pickEnum, textOf } from '../words/values'

interface LineContext {
  sceneId: string
  /** Among the lines that were kept. */
  index: number
  isLast: boolean
  entities: readonly Entity[]
  warnings: string[]
}

function speakerOf(value: unknown, { entities, warnings }: LineContext): string {
  const written = cleanText(value, 60) || 'narrator'
  if (written.toLowerCase() === 'narrator') return 'narrator'
  const id = meantIn(entities, written)?.id
  if (id) return id
  warnings.push(`Sprecher "${written}" ist keine bekannte Figur — auf "narrator" gesetzt.`)
  return 'narrator'
}

/** A sentence, or a moment in which nobody speaks; null without words. */
export function parseNarrationLine(raw: unknown, context: LineContext): NarrationLine | null {
  const item = isRecord(raw) ? raw : { text: raw }
  const text = cleanText(item.text) || cleanText(item.line)
  if (!text) return null
  const isBeat = cleanText(item.kind).toLowerCase() === 'beat'
  const sfx = cleanText(item.sfx, 120)
  const action = cleanText(item.action, 200)
  const covers = cleanText(item.covers, 40)
  const heardFrom = textOf(item, ['heard_from', 'heardFrom'], 60)
  const inFrame = memberOf(item, 'in_frame', 'inFrame')
  const delivery = isBeat ? [] : deliveryTags(item.delivery)
  const seconds = Number(memberOf(item, 'beat_seconds', 'beatSeconds'))
  return {
    id: `${context.sceneId}_l${context.index + 1}`,
    speaker: isBeat ? null : speakerOf(item.speaker, context),
    text,
    pauseAfterMs: Math.round(
      clampNumber(
        memberOf(item, 'pause_after_ms', 'pauseAfterMs'),
        0,
        Number.MAX_SAFE_INTEGER,
        context.isLast ? 600 : 250,
      ),
    ),
    emphasis: pickEnum(['neutral', 'excited', 'calm'], item.emphasis, 'neutral'),
    kind: isBeat ? 'beat' : 'speech',
    tone: isBeat ? '' : cleanText(item.tone, 80),
    sound: isBeat ? pickEnum(['sfx', 'silence'], item.sound, sfx ? 'sfx' : 'silence') : 'speech',
    ...(delivery.length > 0 && { delivery }),
    ...(action && { action }),
    ...(Array.isArray(inFrame) && {
      inFrame: inFrame.flatMap((written) => meantIn(context.entities, written)?.id ?? []),
    }),
    ...(heardFrom && { heardFrom }),
    ...(sfx && { sfx }),
    ...(isBeat && seconds > 0 && { beatSeconds: clampNumber(seconds, 1, 15, 3) }),
    ...(covers && { covers }),
  }
}
