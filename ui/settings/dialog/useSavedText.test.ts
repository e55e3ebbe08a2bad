import { createElement } from 'react'
import { expect, test, vi } from 'vitest'
import { defer } from '@/common/async'
import { createPage } from '@/ui/shell/testing'
import { useSavedText } from './useSavedText'

const saved = defer<void>()
let field: ReturnType<typeof useSavedText>['field'] | undefined

function Field({ known }: { known: string }) {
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
  Object.assign(document, { activeElement: 'another field' })
  field!.onBlur()
  await shows('localhst')
  field!.onChange('localhost')
  saved.resolve()
  show('http://localhst')
  await new Promise((done) => setTimeout(done, 50))
  await shows('localhost')
  field!.onBlur()
  show('http://localhost')
  await shows('http://localhost')
})
