import { isRecord } from '@/common/basics'
import type { Entity } from '@/making/script'
import { changeIn, listAfter } from './posture'

/** Follows how people and things are by now, what there is in place of things that are no more, and how places look. */
export function followConditions(entities: readonly Entity[]) {
  const instead = new Map<string, string>()
  const byNow = new Map<string, string>()
  for (const { id, kind, atFirst, leftAs } of entities) {
    if (kind !== 'environment' && atFirst) byNow.set(id, atFirst)
    if (kind === 'object' && leftAs) instead.set(id, leftAs)
  }
  return {
    of: (entity: Entity): Entity => ({
      ...entity,
      descriptor: instead.get(entity.id) ?? entity.descriptor,
      byNow: byNow.get(entity.id),
    }),
    /** Takes in what a model says; what it leaves out is as before. */
    follow({ id, kind }: Entity, told: unknown) {
      const { is, remains, looks } = isRecord(told) ? told : { is: told }
      const other = changeIn(kind === 'environment' ? looks : remains)
      if (other) {
        instead.set(id, other)
        byNow.delete(id)
      }
      if (other || kind === 'environment') return
      const before = byNow.get(id) ?? ''
      const now = listAfter(is, [before]).join(', ')
      // Small models fill every field; what is over is told in words.
      if (!now || now === before) return
      // What was in pieces and is glued is again what it was.
      instead.delete(id)
      byNow.set(id, now)
    },
    all: () => ({ things: Object.fromEntries(instead), byNow: Object.fromEntries(byNow) }),
  }
}
