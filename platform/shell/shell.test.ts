import { expect, test } from 'vitest'
import { fromOriginPath, toOriginPath } from '@/common/windowAddresses'
import { filtersOfField } from './fileDialogs'
import { startSwitches } from './switches'
import type { ShellOptions } from './types'

test.each([
  'local-media://%2Fhome%2Fuser%2FFerien%201%3F.mp4',
  'local-media:///home/user/a?b#c/../d.png',
  'local-media://C:/Clips/a.mov',
  'local-file://f/%2Fhome%2Fuser%2Fclip.mp4?v=2',
])('%s comes back unchanged from the path it is asked under', (address) => {
  const path = toOriginPath(address)!
  expect(new URL(path, 'http://a').pathname).toBe(path)
  expect(fromOriginPath(`${path}?v=3`)).toBe(address)
})

test('other addresses stay what they are', () => {
  for (const address of ['https://a/b', 'blob:x', '/local-media', ''])
    expect(toOriginPath(address)).toBeNull()
})

test('a file field offers what it accepts', () => {
  expect(filtersOfField('')).toEqual([{ name: 'Alle Dateien', extensions: ['*'] }])
  expect(filtersOfField('.json, image/png')[0]).toEqual({
    name: 'Passende Dateien',
    extensions: ['json', 'png'],
  })
  const [videos] = filtersOfField('video/*')
  expect(videos?.name).toBe('Videodateien')
  expect(videos?.extensions).toContain('mov')
})

test('features that one machine needs off leave the others off', () => {
  const options = { switches: ['--disable-features=D3D11VideoDecoder'] } as ShellOptions
  const lists = startSwitches(options, '', '').filter((text) => text.startsWith('--disable-features='))
  expect(lists).toEqual([expect.stringMatching(/Translate,.*,D3D11VideoDecoder$/)])
})
