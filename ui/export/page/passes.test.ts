import { expect, onTestFinished, test, vi } from 'vitest'
import { clip, track } from '@/common/editing/testing'
import { showPass } from './passes'

test('a shadow from somebody else’s project brings no markup into the page', () => {
  const made: { innerHTML?: string; style: object }[] = []
  const createElement = () => {
    const element = { style: {} }
    made.push(element)
    return element
  }
  vi.stubGlobal('document', { createElement, head: { append() {} }, body: { append() {} } })
  vi.stubGlobal('CSS', { escape: String })
  onTestFinished(() => void vi.unstubAllGlobals())
  const params = { offsetX: '"/><img src="https://elsewhere.example/">', offsetY: 7 }
  const shadow = { id: 's', effectId: 'dropShadow', enabled: true, params }
  showPass('shadow', [track('t', [clip('a', 0, 1, { effectInstances: [shadow] as never })])])
  const page = made.map(({ innerHTML = '' }) => innerHTML).join('')
  expect(page).toContain('dx="0" dy="7"')
  expect(page).not.toContain('<img')
})
