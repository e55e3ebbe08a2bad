import { beforeEach, expect, test, vi } from 'vitest'
import { globalToast } from '@/ui/shell/toast'
import { openFolders } from './folders'

const folders: Record<string, string[] | null> = {
  '/Karte': ['DCIM', 'Gesperrt', 'INDEX.BDM', '$RECYCLE.BIN', 'System Volume Information'],
  '/Karte/DCIM': ['Clip 10.mp4', 'Clip 2.mp4', '.Clip 2.mp4'],
  '/Karte/Gesperrt': null,
  '/Karte/$RECYCLE.BIN': ['$RGelöscht.mp4'],
  '/Karte/System Volume Information': ['alt.mp4'],
  '/Leer': [],
  '/Kamera': ['CLIP', 'SUB', 'THMBNL', 'Stills'],
  '/Kamera/CLIP': ['C0001.MP4', 'C0002.MP4'],
  '/Kamera/SUB': ['C0001S03.MP4', 'C0002S03.MP4', 'C00010.MP4'],
  '/Kamera/THMBNL': ['C0001T01.JPG', 'Logo.png'],
  '/Kamera/Stills': ['C0001.JPG'],
}

const said: string[] = []
beforeEach(() => {
  said.length = 0
  vi.stubGlobal('desktopApi', {
    fs: {
      stat: async (path: string) => ({ success: true, isFile: !(path in folders) }),
      listDir: async (path: string) =>
        folders[path]
          ? { success: true, entries: folders[path] }
          : { success: false, error: `EACCES: permission denied, scandir '${path}'`, entries: [] },
    },
  })
  for (const kind of ['warning', 'info'] as const)
    vi.spyOn(globalToast, kind).mockImplementation((text: unknown) => void said.push(String(text)))
})

const opened = async (...dropped: string[]) =>
  (await openFolders(dropped.map((path) => ({ name: path.slice(1), type: '', size: 0, path })))).map(
    ({ path }) => path,
  )

test('a camera’s card gives each film once, and its small copies when somebody wants those', async () => {
  expect(await opened('/Kamera')).toEqual([
    '/Kamera/CLIP/C0001.MP4',
    '/Kamera/CLIP/C0002.MP4',
    '/Kamera/Stills/C0001.JPG',
    '/Kamera/SUB/C00010.MP4',
    '/Kamera/THMBNL/Logo.png',
  ])
  expect(said).toEqual([expect.stringContaining('3 kleine Kopien und Vorschaubilder der Kamera bleiben weg')])
  expect(await opened('/Kamera/SUB')).toHaveLength(3)
})

test('dropped folders give their media, and those that can’t be read are named', async () => {
  expect(await opened('/Karte', '/Karte/Gesperrt', '/Leer', '/Text.odt')).toEqual([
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
