import { oneLine } from '@/common/basics'
import { actionWith } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import type { Covered, Gaps, GapsInTalk } from '../../plan/assets'
import { outsideItem } from '../item'
import type { OutsideDeps, Slot } from '../types'

/** A picture that ends so little after a gap has begun still leads into it. */
const LEADS_IN_S = 0.15

const startOf = ({ at_s }: Slot) => Number(at_s) || 0
const endOf = (slot: Slot) => startOf(slot) + (Number(slot.seconds) || 0)
const listKey = ({ list_item }: Slot) => oneLine(list_item).toLowerCase()

/** Has the picture of a neighbour run on over each box that stayed empty. */
export function standIns({ clips, missed, media }: Gaps): Covered {
  const answer: Covered = { actions: [], covered: [], left: [] }
  const isMissed = new Set(missed.map(({ name }) => name))
  const mediumOf = (slot: Slot) => media.findLast(({ name, standInFor }) => name === slot.name && !standInFor)
  const candidates = clips.flatMap((slot) => {
    const item = slot.box && !isMissed.has(slot.name) ? mediumOf(slot) : undefined
    return item ? [{ slot, item }] : []
  })
  for (const slot of missed) {
    const list = listKey(slot)
    const rows = ({ slot: other, item }: (typeof candidates)[0]) => {
      const gap = Math.max(0, startOf(other) - endOf(slot), startOf(slot) - endOf(other))
      const isPicture = item.type === 'image'
      const leadsIn = isPicture && endOf(other) <= startOf(slot) + LEADS_IN_S
      return [gap, leadsIn ? 0 : 1, isPicture ? 0 : 1, startOf(other)]
    }
    const [best] =
      slot.box && !slot.wasRemoved
        ? candidates
            .filter(({ slot: other }) => !list || !listKey(other) || listKey(other) === list)
            .map((one) => ({ ...one, rows: rows(one) }))
            .sort((a, b) => a.rows.map((value, at) => value - b.rows[at]!).find((step) => step !== 0) ?? 0)
        : []
    if (!best) {
      answer.left.push(slot)
      continue
    }
    const from = best.slot.name!
    const name = slot.name!
    const item: MediaItem = { ...best.item, id: `${best.item.id}_for_${name}`, name, standInFor: from }
    answer.actions.push(actionWith('ADD_MEDIA', item))
    answer.covered.push({ name, from })
  }
  return answer
}

/** Where no picture at all was found, the boxes show the talk itself, blurred. */
export async function fillWithTalk({
  clips,
  left,
  media,
  file,
  atS,
  projectPath,
  deps,
}: GapsInTalk & { deps: Pick<OutsideDeps, 'talkStill'> }): Promise<Covered> {
  const nothing = { actions: [], covered: [], left: [...left] }
  const first = left.find(({ box, wasRemoved }) => box && !wasRemoved)
  const still = first && file ? await deps.talkStill({ file, atS, aspect: first.aspect, projectPath }) : null
  if (!first || !still) return nothing
  const item: MediaItem = {
    ...outsideItem(first.name!, still, 'talkStill'),
    outsideClip: true,
  }
  const others = left.filter((slot) => slot !== first)
  const rest = standIns({ clips, missed: others, media: [...media, item] })
  return { ...rest, actions: [actionWith('ADD_MEDIA', item), ...rest.actions] }
}
