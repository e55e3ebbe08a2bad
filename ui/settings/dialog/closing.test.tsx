import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { SettingsDialog } from './SettingsDialog'

const dialog = vi.hoisted(() => ({ close: () => {} }))
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  Modal: ({ onClose }: { onClose: () => void }) => {
    dialog.close = onClose
    return null
  },
}))
vi.mock('./categories', () => ({
  SETTINGS_CATEGORIES: [{ id: 'general', name: 'Allgemein', icon: 'settings' }],
}))

test('a key that was just pasted is stored when Escape closes the settings', () => {
  const done: string[] = []
  class Field {
    blur = () => done.push('stored')
  }
  vi.stubGlobal('HTMLElement', Field)
  vi.stubGlobal('document', { activeElement: new Field() })
  renderToStaticMarkup(<SettingsDialog onClose={() => done.push('closed')} />)
  dialog.close()
  expect(done).toEqual(['stored', 'closed'])
})
