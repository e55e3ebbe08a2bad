/*
 * Sends a template through export and import again, and checks how both importers refuse what they
 * cannot use. The archives are built in memory, so no sample files are needed. In the round trip,
 * the titles of the layers are the one link between a property and its text.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { project } from '@/common/editing/testing'
import type { TimelineTrack } from '@/common/project'
import { exportLottieBasedMogrt } from '@/ui/graphics/export'
import { parseMogrt } from './mogrt'
import { placeLottie } from './place'

const blobOf = (content: Uint8Array) => new Blob([content as Uint8Array<ArrayBuffer>])

test('a template brings its animation and what may be changed in it', async () => {
  const title = {
    id: 'c1',
    type: 'text' as const,
    title: 'Name',
    start: 0,
    duration: 3,
    props: { text: 'Ada' },
  }
  // Copied, and written anew.
  const copy = { ...title, id: 'c2', start: 3, props: { text: 'Änne' } }
  const tracks: TimelineTrack[] = [{ id: 't', name: 'V1', type: 'video', clips: [title, copy] }]
  const property = { id: 'e1', clipId: 'c1', propertyPath: 'text', label: 'Name', type: 'text' }
  // Its clip is in no track, so the export must leave it out; otherwise `words` would have three
  // entries.
  const ofDeleted = { ...property, id: 'e0', clipId: 'deleted', label: 'Alter Name' }
  const essentialGraphics = [ofDeleted, property, { ...property, clipId: 'c2' }]
  const order = { projectName: 'Bauchbinde: groß', tracks, essentialGraphics, fps: 25 }
  const { content, fileName } = await exportLottieBasedMogrt(order)
  expect(fileName).toBe('Bauchbinde__gro_.mogrt')
  const { manifest, animation, properties } = await parseMogrt(blobOf(content))
  expect(manifest.name).toBe('Bauchbinde: groß')
  // Two clips of 3 seconds end at 6, and 6 × 25 frames make 150.
  expect(animation).toMatchObject({ fr: 25, op: 150 })
  // Both clips were called "Name", and `find` stops at the first match. Had the export not made
  // the titles different, both properties would lead to "Ada".
  const words = properties.map(({ layer }) => animation.layers!.find(({ nm }) => nm === layer)?.t?.d?.k)
  expect(words).toMatchObject([[{ s: { t: 'Ada' } }], [{ s: { t: 'Änne' } }]])
})

test.each(['manifest.json', 'animation.json', 'essential_properties.json'])(
  'a file without %s is refused',
  (missing) => {
    const names = ['manifest.json', 'animation.json', 'essential_properties.json'].filter(
      (name) => name !== missing,
    )
    // An empty object is enough as content: `parseMogrt` looks up all three files before it judges
    // the animation, so the missing one is reported first.
    const file = blobOf(zipSync(Object.fromEntries(names.map((name) => [name, strToU8('{}')]))))
    return expect(parseMogrt(file)).rejects.toThrow(`Invalid .mogrt file: missing ${missing}`)
  },
)

test('an animation whose pictures lie beside it says why there is nothing to see', async () => {
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => ({})
    },
  )
  // In Lottie, `e: 0` marks a picture that is not embedded: `u` is its folder and `p` its file
  // name.
  const assets = [{ id: 'i', w: 6, h: 3, u: 'images/', p: 'img_0.png', e: 0 }]
  const layers = [{ ty: 2, nm: 'Logo', refId: 'i', ip: 0, op: 90, st: 0, ks: {} }]
  const content = new Blob([JSON.stringify({ v: '5.7', fr: 30, ip: 0, op: 90, w: 6, h: 3, assets, layers })])
  const placing = placeLottie(
    { name: 'Logo.json', content, start: 0 },
    createEditorHistory(project([])) as never,
  )
  // The error comes before `editor.apply`, so the history receives no action.
  await expect(placing).rejects.toThrow('zeichnen (Bilder außerhalb der Datei)')
})
