import { expect, test, vi } from 'vitest'
import { globalToast } from '@/ui/shell/toast'
import { openFolders } from './folders'

const folders: Record<string, string[] | null> = {
  '/Karte': ['DCIM', 'Gesperrt', 'INDEX.BDM'],
  '/Karte/DCIM': ['Clip 10.mp4', 'Clip 2.mp4', '.Clip 2.mp4'],
  '/Karte/Gesperrt': null,
  '/Leer': [],
}

test('dropped folders give their media, and those that can’t be read are named', async () => {
  vi.stubGlobal('desktopApi', {
    fs: {
      stat: async (path: string) => ({ success: true, isFile: !(path in folders) }),
      listDir: async (path: string) =>
        folders[path]
          ? { success: true, entries: folders[path] }
          : { success: false, error: `EACCES: permission denied, scandir '${path}'`, entries: [] },
    },
  })
  const said: string[] = []
  for (const kind of ['warning', 'info'] as const)
    vi.spyOn(globalToast, kind).mockImplementation((text: unknown) => void said.push(String(text)))
  const dropped = ['/Karte', '/Karte/Gesperrt', '/Leer', '/Text.odt']
  const found = await openFolders(dropped.map((path) => ({ name: path.slice(1), type: '', size: 0, path })))
  expect(found.map(({ path }) => path)).toEqual([
    '/Karte/DCIM/Clip 2.mp4',
    '/Karte/DCIM/Clip 10.mp4',
    '/Text.odt',
  ])
  expect(said.sort()).toEqual([
    'Es fehlt die Berechtigung für „/Karte/Gesperrt“.',
    'Es fehlt die Berechtigung für „/Karte/Gesperrt“.',
    'Im Ordner „Leer“ liegen keine Medien.',
  ])
})
