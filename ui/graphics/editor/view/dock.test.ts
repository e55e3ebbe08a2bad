/*
 * Checks the dock's pure functions: moving panels between regions, adding newly registered ones
 * and recognising a stored arrangement. Several cases use toBe, since the functions promise the
 * very same object when nothing changes.
 */
import { describe, expect, test } from 'vitest'
import { defaultGraphicDock, dockWithRegisteredPanels, isGraphicDock, movePanelToRegion } from './dock'

/**
 * Shared by the tests, which works because the functions return copies instead of changing it.
 */
const dock = defaultGraphicDock()

describe('moving a panel', () => {
  test('it comes to the front of its new region, and its neighbour to that of the old one', () => {
    // 'info' stands at index 1 of the right region; once it is gone, 'align' has that index and
    // comes to the front.
    const front = { ...dock, active: { right: 'info' } }
    const moved = movePanelToRegion(front, 'info', 'bottom')
    expect(moved.regions.bottom).toEqual(['timeline', 'graph', 'info'])
    expect(moved.active).toEqual({ bottom: 'info', right: 'align' })
    // 'history' is the last one, at index 4. Four panels remain, so the index is capped at 3,
    // which is 'aiChat'.
    const last = movePanelToRegion({ ...dock, active: { right: 'history' } }, 'history', 'left')
    expect(last.active).toEqual({ left: 'history', right: 'aiChat' })
  })

  test('the only panel of the middle stays, as does one that is there already', () => {
    expect(movePanelToRegion(dock, 'composition', 'left')).toBe(dock)
    const front = movePanelToRegion(dock, 'info', 'right')
    // Already in the region but not in front, so only active changes.
    expect(front.active).toEqual({ right: 'info' })
    expect(movePanelToRegion(front, 'info', 'right')).toBe(front)
  })
})

test('panels that are new get a place, known ones keep theirs', () => {
  const panels = [
    { id: 'character', defaultRegion: 'right' },
    { id: 'odd', defaultRegion: 'ceiling' },
    { id: 'tools', defaultRegion: 'bottom' },
  ]
  const completed = dockWithRegisteredPanels(dock, panels)
  // 'ceiling' is no region, so 'odd' goes to the right. 'tools' stays at the left despite its
  // default.
  expect(completed.regions.right.slice(-2)).toEqual(['character', 'odd'])
  expect(completed.regions.left).toBe(dock.regions.left)
  expect(dockWithRegisteredPanels(completed, panels)).toBe(completed)
})

test.each([
  [null, false],
  [{ ...dock, active: { right: 3 } }, false],
  [{ ...dock, sizes: { left: 1, right: 2 } }, false],
  [{ ...dock, sizes: { ...dock.sizes, layers: 'wide' } }, false],
  [{ ...dock, regions: { ...dock.regions, left: 'tools' } }, false],
  [dock, true],
])('a stored arrangement is used only when it is whole: %#', (stored, isUsed) => {
  expect(isGraphicDock(stored)).toBe(isUsed)
})
