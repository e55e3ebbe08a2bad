import { BoxGeometry, Mesh, type Object3D } from 'three'
import { jsonOrNull } from '@/common/basics'
import { meshesOf } from './meshes'
import type { ModelData } from './types'

interface ModelFile {
  name: string
  content: Blob
}

const text = (bytes: ArrayBuffer, length = bytes.byteLength) =>
  new TextDecoder().decode(new Uint8Array(bytes, 0, Math.min(length, bytes.byteLength)))

const isFbx = (bytes: ArrayBuffer) =>
  /^Kaydara FBX Binary {2}\0/.test(text(bytes, 21)) || /; FBX|FBXHeaderExtension/.test(text(bytes, 64))

const startsWith = (bytes: ArrayBuffer, marks: readonly number[]) =>
  marks.every((mark, i) => new Uint8Array(bytes)[i] === mark)

/** Both layouts that such files have. */
const isAlembic = (bytes: ArrayBuffer) =>
  startsWith(bytes, [137, 72, 68, 70, 13, 10, 26, 10]) || startsWith(bytes, [0x4f, 0x67, 0x61, 0x77, 0x61])

const placeholderCube = (): Object3D => new Mesh(new BoxGeometry(1, 1, 1))

async function readObj(bytes: ArrayBuffer): Promise<Object3D> {
  const { OBJLoader } = await import('three/examples/jsm/loaders/OBJLoader.js')
  const content = text(bytes)
  const model = new OBJLoader().parse(content)
  // Those that the loader makes itself give each triangle edges.
  if (!/^vn\s/m.test(content))
    model.traverse((node) => (node as Partial<Mesh>).geometry?.deleteAttribute('normal'))
  return model
}

/** A project carries its models in itself, and is written often. */
const MOST_TRIANGLES = 300_000

function expectAtMost(triangles: number) {
  const [found, most] = [Math.round(triangles), MOST_TRIANGLES].map((count) => count.toLocaleString('de'))
  if (triangles > MOST_TRIANGLES)
    throw new Error(`Das Modell hat ${found} Dreiecke, möglich sind ${most}. Vereinfache es vorher.`)
}

/** What a binary file says of itself stands behind its head, which names the length. */
const described = (bytes: ArrayBuffer) =>
  startsWith(bytes, [0x67, 0x6c, 0x54, 0x46])
    ? text(bytes.slice(20), new DataView(bytes).getUint32(12, true))
    : text(bytes)

async function readGltf(bytes: ArrayBuffer): Promise<Object3D> {
  const { buffers = [], accessors = [] } =
    jsonOrNull<{ buffers?: { uri?: string }[]; accessors?: { count: number }[] }>(described(bytes)) ?? {}
  const other = buffers.find(({ uri }) => uri && !uri.startsWith('data:'))
  if (other)
    throw new Error(
      `Das Modell besteht aus mehreren Dateien (${other.uri}). Speichere es als .glb, dann ist alles darin.`,
    )
  // A few words can claim more points than there is memory.
  for (const { count } of accessors) expectAtMost(count / 3)
  const { GLTFLoader } = await import('three/examples/jsm/loaders/GLTFLoader.js')
  const { scene } = await new GLTFLoader().parseAsync(bytes, '').catch((cause) => {
    throw new Error('Das Modell ist defekt oder komprimiert. Speichere es unkomprimiert als .glb.', { cause })
  })
  return scene
}

async function readFbx(bytes: ArrayBuffer): Promise<Object3D> {
  const { FBXLoader } = await import('three/examples/jsm/loaders/FBXLoader.js')
  return new FBXLoader().parse(bytes, '')
}

const READERS: Readonly<Record<string, (bytes: ArrayBuffer) => Promise<Object3D>>> = {
  obj: readObj,
  gltf: readGltf,
  glb: readGltf,
}

/** Before they are taken over: a small file can show its triangles any number of times. */
function expectToBeDrawn(model: Object3D) {
  let triangles = 0
  model.traverse((node) => {
    const { geometry } = node as Partial<Mesh>
    triangles += (geometry?.getIndex()?.count ?? geometry?.getAttribute('position')?.count ?? 0) / 3
  })
  if (triangles === 0) throw new Error('Die Datei enthält keine Flächen.')
  expectAtMost(triangles)
}

/** The triangles of a model file. Formats that can't be read in full give a cube in their place, and say so. */
export async function loadModelFromFile({ name, content }: ModelFile): Promise<ModelData> {
  const title = name.replace(/\.[^.]+$/, '')
  const extension = name.toLowerCase().split('.').pop()!
  const bytes = await content.arrayBuffer()
  const data = (model: Object3D, notice?: string): ModelData => {
    expectToBeDrawn(model)
    return { name: title, meshes: meshesOf(model), ...(notice && { notice }) }
  }

  if (extension === 'abc') {
    if (!isAlembic(bytes)) throw new Error('Das ist keine Alembic-Datei.')
    return data(
      placeholderCube(),
      'Alembic-Modelle lassen sich nicht lesen; ein Würfel steht an seiner Stelle.',
    )
  }
  if (extension === 'fbx') {
    if (!isFbx(bytes)) throw new Error('Das ist keine FBX-Datei.')
    try {
      return data(await readFbx(bytes))
    } catch (error) {
      console.warn('[modelLoader] FBX geometry extraction failed:', error)
      return data(placeholderCube(), 'Die Flächen lassen sich nicht lesen; ein Würfel steht an ihrer Stelle.')
    }
  }
  const read = READERS[extension]
  if (!read) throw new Error(`Unbekanntes 3D-Format: ${name}`)
  return data(await read(bytes))
}
