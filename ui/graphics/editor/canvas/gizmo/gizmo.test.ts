/*
 * Checks which layers a drag moves when selection, parenting and locks meet, using null layers on
 * a Desk.
 */
import { expect, test } from 'vitest'
import { findComp } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { draggedLayers } from './draggedLayers'

const desk = (lockedId?: string) => {
  const made = new Desk()
  for (const layerId of ['parent', 'child', 'other']) made.run('layer.new.null', { layerId })
  made.run('layer.parent.set', { layerId: 'child', parentId: 'parent' })
  return lockedId ? made.run('layer.switch', { layerId: lockedId, switch: 'locked', value: true }) : made
}

// A layer outside the selection moves alone. A child stays out while its parent moves, as it is
// carried along; with the parent locked, it has to move itself.
test.each<[string, string[], string | undefined, string[]]>([
  ['other', ['parent', 'child'], undefined, ['other']],
  ['child', ['parent', 'child'], undefined, ['parent']],
  ['other', ['parent', 'child', 'other'], undefined, ['parent', 'other']],
  ['other', ['parent', 'child', 'other'], 'parent', ['child', 'other']],
])('%s is dragged with %j chosen and %s locked: %j move', (layerId, chosen, locked, moved) => {
  const { doc, compId } = desk(locked)
  expect(draggedLayers(findComp(doc, compId)!, layerId, chosen)).toEqual(moved)
})
