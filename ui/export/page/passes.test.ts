import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, onTestFinished, test, vi } from 'vitest'
import { clip, track } from '@/common/editing/testing'
import type { ExportTimelinePayload, RenderPass, TimelineClip } from '@/common/project'
import { PassLook } from './PassLook'

/** The markup that a pass of a clip brings into the page, a second after the clip's beginning. */
function pageWith(renderPass: RenderPass, extra: Partial<TimelineClip>, compositions: object[] = []) {
  vi.stubGlobal('CSS', { escape: String })
  onTestFinished(() => void vi.unstubAllGlobals())
  const tracks = [track('t', [clip('a', 5, 2, extra)])]
  const payload = {
    tracks,
    media: [],
    editorState: { compositions },
    renderPass,
  } as unknown as ExportTimelinePayload
  return renderToStaticMarkup(createElement(PassLook, { payload, time: 6 }))
}
const keyed = (...values: number[]) => values.map((value, time) => ({ id: `${time}`, time, value }))

test('a shadow from somebody else’s project brings no markup into the page', () => {
  const params = { offsetX: '"/><img src="https://elsewhere.example/">', offsetY: 7 }
  const shadow = { id: 's', effectId: 'dropShadow', enabled: true, params }
  const page = pageWith('shadow', { effectInstances: [shadow] as never })
  expect(page).toContain('dx="10" dy="7"')
  expect(page).not.toContain('<img')
})

test('a shadow that moves is where it stands at that moment', () => {
  const shadow = { id: 's', effectId: 'dropShadow', enabled: true, keyframes: { offsetX: keyed(0, 40, 90) } }
  expect(pageWith('shadow', { effectInstances: [shadow] as never })).toContain('dx="40"')
})

test.each<[string, Partial<TimelineClip>, number]>([
  ['as people set it', { props: { translateZ: 500, posZ: 0 } }, 0.75],
  ['as older projects have it', { props: { posZ: -500 } }, 0.25],
  ['also while it comes nearer', { props: {}, keyframes: { translateZ: keyed(-900, -500, 900) } }, 0.25],
])('the pass for depth tells how near a clip is, %s', (_, clip, grey) => {
  expect(pageWith('depth', clip)).toContain(`0 0 0 0 ${grey} 0 0 0 0 ${grey} 0 0 0 0 ${grey}`)
})

test('clips of a composition are as near as both together', () => {
  const inner = {
    id: 'inner',
    name: 'inner',
    tracks: [track('i', [clip('b', 0, 9, { props: { translateZ: -700 } })])],
  }
  const nested = { type: 'precomp', compositionId: 'inner', props: { translateZ: 200 } } as const
  const page = pageWith('depth', nested, [inner])
  expect(page).toContain('0 0 0 0 0.25')
  expect(page).toContain('[data-clip-id="a"] [data-clip-id="b"]')
})

test('the pass for surfaces follows a clip that turns', () => {
  expect(pageWith('normal', { keyframes: { rotationY: keyed(0, 90, 180) } })).toContain(
    '0 0 0 0 1 0 0 0 0 0.5',
  )
})
