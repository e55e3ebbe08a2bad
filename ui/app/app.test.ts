/*
 * Checks the page switch, the way from a page address back to a file path, and the button of the
 * error page. The first two are plain functions fed with values. The third drives an ErrorBoundary
 * by hand, without mounting it, while stubs stand in for the browser's globals.
 */
import type { ReactElement } from 'react'
import { expect, it, vi } from 'vitest'
import { toOriginPath } from '@/common/windowAddresses'
import { ErrorBoundary } from './ErrorBoundary'
import { backToHome, firstPage, openEditor, requestOpen } from './pageSwitch'
import { fileBehind, isInFolder } from './releaseMedia'

// openEditor logs every opening, which would clutter the test output.
vi.spyOn(console, 'log').mockImplementation(() => {})

it('opens another project over the home page', () => {
  const inA = openEditor(firstPage, '/p/A')
  expect(requestOpen(inA, '/p/A')).toEqual(inA)
  const leaving = requestOpen(inA, '/p/B')
  expect(leaving).toMatchObject({ view: 'dashboard', projectPath: null, pendingOpen: '/p/B' })
  expect(openEditor(leaving, '/p/B')).toMatchObject({
    view: 'editor',
    projectPath: '/p/B',
    pendingOpen: null,
  })
  expect(backToHome(inA, 'papierkorb').initialSidebarItem).toBe('papierkorb')
  // A click handler passes its event along; anything but a non-empty string keeps the item that
  // the state already has.
  expect(backToHome(inA, { type: 'click' }).initialSidebarItem).toBe('startseite')
})

it('lets go only of media inside of the deleted project', () => {
  const address = (path: string) =>
    `http://app.localhost${toOriginPath(`local-media://${encodeURIComponent(path)}`)}`
  const file = fileBehind(address('/p/Film 1/media/ä.mp4'))
  expect(file).toBe('/p/Film 1/media/ä.mp4')
  expect(isInFolder(file, '/p/Film 1/')).toBe(true)
  // The text '/p/Film' does begin the file's path, but the comparison uses '/p/Film/', so a
  // sibling folder doesn't match.
  expect(isInFolder(file, '/p/Film')).toBe(false)
  expect(fileBehind('https://example.com/a.mp4')).toBe('')
})

it('asks before a page is loaded anew behind which a film is still being made', () => {
  const reload = vi.fn()
  vi.stubGlobal('location', { reload })
  vi.stubGlobal('leavingNote', () => 'Die KI arbeitet noch.')
  const page = new ErrorBoundary({ children: null })
  // React ignores setState on an unmounted instance, so this one merges the change at once.
  page.setState = (change) => void Object.assign(page.state, change)
  page.state.error = new Error('broken screen')
  const press = () =>
    (page.render() as ReactElement<{ children: ReactElement<{ onClick(): void }>[] }>).props.children
      .at(-1)
      ?.props.onClick()
  press()
  expect(reload).not.toHaveBeenCalled()
  expect(page.state.lost).toBe('Die KI arbeitet noch.')
  press()
  expect(reload).toHaveBeenCalledOnce()
})
