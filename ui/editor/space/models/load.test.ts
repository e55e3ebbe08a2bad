import { expect, test, vi } from 'vitest'
import { CUBE_FILES } from '../testing'
import { loadModelFromFile } from './load'

const load = (name: string, content: BlobPart) => loadModelFromFile({ name, content: new Blob([content]) })

test.each(Object.entries(CUBE_FILES))(
  '%s: a cube with flat sides that look outwards',
  async (name, content) => {
    const model = await load(name, content)
    // Six sides of two triangles with three corners each make 36 indices.
    expect(model).toMatchObject({ name: 'Würfel', meshes: [{ indexCount: 36 }] })
    expect(model.notice).toBeUndefined()
    const { vertices, normals, indices, vertexCount, uvs, boundingBox } = model.meshes[0]!
    expect([vertices.length, normals.length, uvs.length]).toEqual([3, 3, 2].map((size) => size * vertexCount))
    expect(Math.max(...indices)).toBe(vertexCount - 1)
    // The formats scale the cube differently, so its size is taken from the result; the test asks
    // for equal sides around the origin.
    const half = boundingBox.max[0]!
    expect(boundingBox).toEqual({ min: [-half, -half, -half], max: [half, half, half] })
    for (const index of indices) {
      const at = [0, 1, 2].map((axis) => [vertices[index * 3 + axis]!, normals[index * 3 + axis]!] as const)
      // A flat side's normal points along one axis; normals smoothed over an edge would have two
      // or three parts.
      expect(at.filter(([, normal]) => Math.abs(normal) > 0.01)).toHaveLength(1)
      // Around the origin, a normal that looks outwards has the same sign as the corner's place on
      // that axis.
      for (const [place, normal] of at) if (normal) expect(place * normal).toBeGreaterThanOrEqual(0)
    }
  },
)

// The first file passes by its opening five bytes alone. The second passes the check for FBX text,
// but its reader fails, which leads to the cube.
test.each([
  ['szene.abc', 'Ogawa\xff', 'Alembic-Modelle lassen sich nicht lesen; ein Würfel steht an seiner Stelle.'],
  [
    'alt.fbx',
    '; FBX 6.1.0\nFBXVersion: 6100\n',
    'Die Flächen lassen sich nicht lesen; ein Würfel steht an ihrer Stelle.',
  ],
])('%s: a stand-in that says so', async (name, content, notice) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await load(name, content)).toMatchObject({ notice, meshes: [{ indexCount: 36 }] })
})

/** One large mesh, and how often its nodes show it. */
const manyTimes = (count: number, points = 300_000) =>
  JSON.stringify({
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: Array.from({ length: count }, (_, i) => i) }],
    nodes: Array(count).fill({ mesh: 0 }),
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    accessors: [{ componentType: 5126, count: points, type: 'VEC3', min: [0, 0, 0], max: [0, 0, 0] }],
  })

// In viel.gltf the mesh has 300,000 / 3 = 100,000 triangles and passes the check of accessors; a
// thousand nodes bring it to 100 million, which the count over the finished scene finds. In
// endlos.gltf the accessor alone claims too much and is refused before the loader runs.
test.each([
  ['notes.fbx', 'Milch kaufen', 'keine FBX-Datei'],
  ['notes.abc', 'Milch kaufen', 'keine Alembic-Datei'],
  ['leer.obj', '# nichts', 'keine Flächen'],
  ['teil.gltf', JSON.stringify({ asset: { version: '2.0' }, buffers: [{ uri: 'teil.bin' }] }), 'teil.bin'],
  ['halb.glb', CUBE_FILES['Würfel.glb'].slice(0, -500), 'defekt'],
  ['notes.glb', 'Milch kaufen', 'defekt'],
  [
    'gepackt.gltf',
    JSON.stringify({ asset: { version: '2.0' }, extensionsUsed: ['KHR_draco_mesh_compression'] }),
    'komprimiert',
  ],
  ['viel.gltf', manyTimes(1000), '100.000.000 Dreiecke'],
  ['endlos.gltf', manyTimes(1, 2e9), '666.666.667 Dreiecke'],
])('%s is refused', async (name, content, reason) => {
  await expect(load(name, content)).rejects.toThrow(reason)
})

// The one face becomes 149,998 triangles that share its first corner, still below the limit of
// 300,000. Comparing each with all others there would take far too long, so this covers the way
// around it for crowded corners.
test('a side of a hundred thousand corners is taken over before anybody thinks that the window hangs', async () => {
  const corners = Array.from({ length: 150_000 }, (_, i) => i)
  const content = [...corners.map((i) => `v ${i} 0 0`), `f ${corners.map((i) => i + 1).join(' ')}`].join('\n')
  const start = performance.now()
  expect((await load('fläche.obj', content)).meshes).toHaveLength(1)
  expect(performance.now() - start).toBeLessThan(40_000)
})
