import { expect, test, vi } from 'vitest'
import { normalizeProjectDetails } from '@/common/details'
import type { AutoDeps } from '../deps'
import { filesInMemory } from '../manifest/testing'
import { withPhotosDescribed } from './details'

const folder = { id: 'f', name: 'Hof', path: '/hof', kind: 'series' }
const details = normalizeProjectDetails({
  characters: [
    { name: 'Vera', wardrobe: 'Immer Rot', images: ['old__0.png', 'new__0.png', 'new__1.png'] },
    { name: 'Toni', appearance: 'Blond', images: ['toni.png'] },
    { name: 'Bo' },
  ],
  objects: [{ name: 'Schlüssel', images: ['key.png'] }],
})

test('who has only pictures in a folder is described after the newest ones, and who has words keeps them', async () => {
  const { fs } = filesInMemory({ '/hof/old__0.png': '1', '/hof/new__0.png': '2', '/hof/new__1.png': '3' })
  const asked: string[][] = []
  const tell = vi.fn()
  const vision = {
    async ask({ images }: { images: string[] }) {
      asked.push(images.map(atob))
      return {
        ok: true,
        answer: '{"appearance": "Breite Frau mit Zopf.", "wardrobe": "Schürze", "age": "9"}',
      }
    },
  }
  const known = await withPhotosDescribed(details, folder, { fs, tell, vision } as unknown as AutoDeps)
  expect(asked).toEqual([['2', '3']])
  const [vera, ...others] = known.characters
  expect(vera).toMatchObject({
    appearance: 'Breite Frau mit Zopf.',
    wardrobe: 'Immer Rot',
    age: '',
    newLook: false,
  })
  expect(others).toEqual(details.characters.slice(1))
  // Its picture is gone.
  expect(tell).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ message: expect.stringContaining('„Schlüssel“') }),
  )
})
