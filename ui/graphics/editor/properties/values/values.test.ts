import { createElement, type ReactElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { nearestFontWeight } from '@/common/fonts'
import { Desk, SECOND } from '@/common/graphics/testing'
import { weightsOfFont } from '@/ui/shell/fonts'
import { weightOptions } from '../fonts/weights'
import { keyNeighbours } from '../keys/neighbours'
import { parseDashText } from './dashes'
import { SourceTextEditor, sourceTextSummary } from './SourceTextEditor'

const field = vi.hoisted(() => ({ text: null as string | null, leave: (_: object) => {} }))
vi.mock('react', async (original) => ({
  ...(await original<typeof import('react')>()),
  useState: () => [field.text, (text: string | null) => void (field.text = text)],
}))
vi.mock('./useShownValue', () => ({ useShownValue: () => 'Hallo' }))
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  usePopoverPosition: () => ({}),
  PopoverSurface: ({ children }: { children: ReactElement<{ onBlur: typeof field.leave }>[] }) => {
    field.leave = children.find(({ type }) => type === 'textarea')!.props.onBlur
    return null
  },
}))

test.each([
  ['10, 5', '[10,5]'],
  ['10 5;3', '[10,5,3]'],
  ['', '[]'],
  ['10, x', null],
  ['10, -5', null],
])('a dash pattern typed as "%s"', (typed, stored) => {
  expect(parseDashText(typed)).toBe(stored)
})

test.each([
  ['Hallo', 'Hallo'],
  ['Hallo\nWelt', 'Hallo (+1 Zeile)'],
  ['a\nb\nc', 'a (+2 Zeilen)'],
])('a source text %j', (text, shown) => {
  expect(sourceTextSummary(text)).toBe(shown)
})

test('a source text that is saved while somebody writes stays open, and is set once', () => {
  const target = {}
  const set = vi.fn()
  const leave = (activeElement: object | null) => {
    vi.stubGlobal('document', { activeElement })
    field.leave({ target })
  }
  field.text = 'Hallo Welt'
  const property = new Desk().run('layer.new.null', { layerId: 'a' }).property('a', 'transform/rotation')
  renderToStaticMarkup(createElement(SourceTextEditor, { property, name: 'Text', set, locked: false }))
  leave(target)
  expect(field.text).toBe('Hallo Welt')
  leave(null)
  expect(field.text).toBeNull()
  expect(set.mock.calls).toEqual([['Hallo Welt', expect.any(String)]])
  vi.unstubAllGlobals()
})

test('a weight that a font lacks becomes the nearest one, at equal distance the heavier', () => {
  expect(nearestFontWeight([300, 700], 500)).toBe(700)
  expect(nearestFontWeight([300, 700], 400)).toBe(300)
  expect(nearestFontWeight([], 450)).toBe(450)
})

test('several fonts offer the weights that all of them have', () => {
  const [one, other] = [weightsOfFont('Inter'), weightsOfFont('Lobster')]
  const offered = weightOptions(['Inter', 'Lobster']).map(({ value }) => value)
  expect(offered).toEqual(one.filter((weight) => other.includes(weight)))
  expect(weightOptions(['Inter'])).toContainEqual({ value: 700, label: 'Fett (700)' })
})

test('the keys around the playhead are found frame by frame', () => {
  const desk = new Desk().run('layer.new.null', { layerId: 'a' }).at(1)
  const path = 'transform/rotation'
  desk.run('prop.toggleAnimated', { layerId: 'a', path })
  desk.run('prop.set', { layerId: 'a', path, value: 5, t: 2 * SECOND })
  const times = (seconds: number) => {
    const { previous, current, next } = keyNeighbours(desk.property('a', path), seconds * SECOND, {
      num: 30,
      den: 1,
    })
    return [previous, current, next].map((key) => key && key.t / SECOND)
  }
  expect(times(1.5)).toEqual([1, null, 2])
  expect(times(1.01)).toEqual([null, 1, 2])
  expect(times(2)).toEqual([1, 2, null])
})
