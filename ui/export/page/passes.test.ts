import { expect, onTestFinished, test, vi } from 'vitest'
import { clip, track } from '@/common/editing/testing'
import type { RenderPass, TimelineClip } from '@/common/project'
import { showPass } from './passes'

/** The markup that a pass of a clip brings into the page. */
function pageWith(pass: RenderPass, extra: Partial<TimelineClip>) {
  const made: { innerHTML?: string; style: object }[] = []
  const createElement = () => {
    const element = { style: {} }
    made.push(element)
    return element
  }
  vi.stubGlobal('document', { createElement, head: { append() {} }, body: { append() {} } })
  vi.stubGlobal('CSS', { escape: String })
  onTestFinished(() => void vi.unstubAllGlobals())
  showPass(pass, [track('t', [clip('a', 0, 1, extra)])])
  return made.map(({ innerHTML = '' }) => innerHTML).join('')
}

test('a shadow from somebody else’s project brings no markup into the page', () => {
  const params = { offsetX: '"/><img src="https://elsewhere.example/">', offsetY: 7 }
  const shadow = { id: 's', effectId: 'dropShadow', enabled: true, params }
  const page = pageWith('shadow', { effectInstances: [shadow] as never })
  expect(page).toContain('dx="0" dy="7"')
  expect(page).not.toContain('<img')
})

test.each([
  ['as people set it', { translateZ: 500, posZ: 0 }, 0.75],
  ['as older projects have it', { posZ: -500 }, 0.25],
])('the pass for depth tells how near a clip is, %s', (_, props, grey) => {
  expect(pageWith('depth', { props })).toContain(`0 0 0 0 ${grey} 0 0 0 0 ${grey} 0 0 0 0 ${grey}`)
})
