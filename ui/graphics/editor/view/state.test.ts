/*
 * Checks that chosen keys survive when the same layers are chosen again in a new array, and go
 * when the layers differ.
 */
import { expect, test } from 'vitest'
import { graphicViewStore } from './state'

test('keys go with the layer that is not chosen any more', () => {
  graphicViewStore.set({ selectedLayerIds: ['a'], selectedKeyIds: ['a/position/0'] })
  graphicViewStore.set({ selectedLayerIds: ['a'] })
  expect(graphicViewStore.get().selectedKeyIds).toEqual(['a/position/0'])
  graphicViewStore.set({ selectedLayerIds: ['b'] })
  expect(graphicViewStore.get()).toMatchObject({ selectedLayerIds: ['b'], selectedKeyIds: [] })
})
