/*
 * Drives `useSavedText` through a component that renders nothing and hands the field's props to
 * the tests, which call the handlers themselves. Renders take effect later, so each expected text
 * is waited for.
 */
import { createElement, type KeyboardEvent } from 'react'
import { expect, test, vi } from 'vitest'
import { defer } from '@/common/async'
import { createPage } from '@/ui/shell/testing'
import { useSavedText } from './useSavedText'

/**
 * Stays pending until the test resolves it, which leaves a gap for typing during the save.
 */
const saved = defer<void>()
let field: ReturnType<typeof useSavedText>['field'] | undefined

function Field({ known }: { known: string }) {
  // Renewed on each render: a handler kept from an earlier one would still see the old text.
  field = useSavedText(known, () => saved.promise).field
  return null
}

test('a correction that is typed while the first value is being saved stays', async () => {
  const page = await createPage()
  const show = (known: string) => page.render(createElement(Field, { known }))
  const shows = (value: string) => vi.waitFor(() => expect(field?.value).toBe(value))
  show('')
  await shows('')
  field!.onChange(' localhst ')
  await shows(' localhst ')
  // The hook takes a blur as leaving only if the focus is on something other than its own input.
  Object.assign(document, { activeElement: 'another field' })
  field!.onBlur()
  await shows('localhst')
  field!.onChange('localhost')
  saved.resolve()
  show('http://localhst')
  // A text that stays gives no signal, so this leaves time for the new `known` to overwrite it
  // wrongly.
  await new Promise((done) => setTimeout(done, 50))
  await shows('localhost')
  // Leaving ends the typing, so the next `known` is taken over again.
  field!.onBlur()
  show('http://localhost')
  await shows('http://localhost')
})

test('Escape takes a correction back before it closes the settings, and leaves a first value to count', async () => {
  const page = await createPage()
  for (const [known, kept, closes] of [
    ['http://pc:8770', 'http://pc:8770', false],
    ['', 'http://1', true],
  ] as const) {
    // Another `key` mounts the field anew, so each case starts from its own `known`.
    page.render(createElement(Field, { known, key: known }))
    await vi.waitFor(() => expect(field?.value).toBe(known))
    field!.onChange('http://1')
    await vi.waitFor(() => expect(field?.value).toBe('http://1'))
    const event = { key: 'Escape', stopPropagation: vi.fn() }
    field!.onKeyDown(event as unknown as KeyboardEvent<HTMLElement>)
    await vi.waitFor(() => expect(field?.value).toBe(kept))
    // With a known value Escape is used up by taking the text back; with none it passes on, so
    // that the settings can close.
    expect(event.stopPropagation).toHaveBeenCalledTimes(closes ? 0 : 1)
  }
})
