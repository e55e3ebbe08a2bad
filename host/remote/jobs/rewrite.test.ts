/*
 * Checks withPaths on strings inside a list and an object, for plain paths, media addresses and
 * sentences.
 */
import { expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media'
import { withPaths } from './rewrite'

/**
 * The second source lies inside the first. The longer one has to win, or quelle.mp4 would be
 * looked for in the moved project.
 */
const moves = [
  ['/pc/Am Meer', '/home/me/Am Meer (2)'],
  ['/pc/Am Meer/quelle.mp4', '/home/me/Videos/quelle.mp4'],
  ['C:\\Filme\\Meer', '/home/me/Meer'],
] as const

// "Am Meer 2" and "Am Meer.mp4" only begin like a moved name, so they stay.
test.each([
  ['/pc/Am Meer/Renders/a.mp4', '/home/me/Am Meer (2)/Renders/a.mp4'],
  ['/pc/Am Meer/quelle.mp4', '/home/me/Videos/quelle.mp4'],
  [toLocalMediaUrl('/pc/Am Meer/a b.mp4'), toLocalMediaUrl('/home/me/Am Meer (2)/a b.mp4')],
  ['C:\\Filme\\Meer\\Renders\\a.mp4', '/home/me/Meer/Renders/a.mp4'],
  [toLocalMediaUrl('C:\\Filme\\Meer\\a.mp4'), toLocalMediaUrl('/home/me/Meer/a.mp4')],
  ['Das liegt unter /pc/Am Meer.', 'Das liegt unter /home/me/Am Meer (2).'],
  ['/pc/Anderes', '/pc/Anderes'],
  ['/pc/Am Meer 2/a.mp4', '/pc/Am Meer 2/a.mp4'],
  [toLocalMediaUrl('/pc/Am Meer.mp4'), toLocalMediaUrl('/pc/Am Meer.mp4')],
])('%s of the PC is %s here', (there, here) => {
  expect(withPaths({ list: [{ there }] }, moves)).toEqual({ list: [{ there: here }] })
})
