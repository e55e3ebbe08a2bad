export { loadModelFromFile } from './models/load'

/** One cube, as programs write it into their files. */
const CORNERS = [0, 1, 2, 3, 4, 5, 6, 7].map((bits) =>
  [bits & 1, (bits >> 1) & 1, bits >> 2].map((bit) => bit * 2 - 1),
)
/**
 * Corner numbers hold x, y and z in their bits: 5 is 101, so it lies at [1, -1, 1]. Each side runs
 * counterclockwise as seen from outside; turned round, its normal would point inwards.
 */
const SIDES = [
  [0, 2, 3, 1],
  [4, 5, 7, 6],
  [0, 1, 5, 4],
  [2, 6, 7, 3],
  [0, 4, 6, 2],
  [1, 3, 7, 5],
]

/**
 * OBJ counts corners from 1, so the side [0, 2, 3, 1] is written as f 1 3 4 2.
 */
const obj = [
  ...CORNERS.map((corner) => `v ${corner.join(' ')}`),
  ...SIDES.map((side) => `f ${side.map((corner) => corner + 1).join(' ')}`),
].join('\n')

function glb(): Uint8Array<ArrayBuffer> {
  // Each side is cut along the line from a to c. Corners are repeated instead of indexed, which
  // gives 36 places of 12 bytes, 432 in all.
  const triangles = SIDES.flatMap(([a, b, c, d]) => [a, b, c, a, c, d])
  const places = new Float32Array(triangles.flatMap((corner) => CORNERS[corner!]!))
  const json = JSON.stringify({
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [0] }],
    // Half as large and twice again: what nodes say counts too.
    nodes: [{ mesh: 0, scale: [0.5, 0.5, 0.5] }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    accessors: [
      {
        bufferView: 0,
        componentType: 5126,
        count: triangles.length,
        type: 'VEC3',
        min: [-1, -1, -1],
        max: [1, 1, 1],
      },
    ],
    bufferViews: [{ buffer: 0, byteLength: places.byteLength }],
    buffers: [{ byteLength: places.byteLength }],
  })
  // Chunks of a GLB file must end on a multiple of four bytes; JSON may be filled up with spaces.
  // The text is plain ASCII, so its characters count as bytes.
  const text = new TextEncoder().encode(json.padEnd(Math.ceil(json.length / 4) * 4))
  const chunk = (length: number, type: number) => new Uint8Array(new Uint32Array([length, type]).buffer)
  const parts = [
    chunk(text.length, 0x4e4f534a),
    text,
    chunk(places.byteLength, 0x004e4942),
    new Uint8Array(places.buffer),
  ]
  // The 12 bytes are the file's own head of three 32-bit numbers, which its total length includes.
  const length = 12 + parts.reduce((sum, part) => sum + part.length, 0)
  const head = new Uint8Array(new Uint32Array([0x46546c67, 2, length]).buffer)
  return new Uint8Array([head, ...parts].flatMap((part) => [...part]))
}

const list = (values: readonly number[]) => `*${values.length} {\n\t\t\ta: ${values.join(',')}\n\t\t}`
/**
 * FBX marks the last corner of a side by writing it as -corner - 1, so [0, 2, 3, 1] becomes
 * 0,2,3,-2. The connections hang the geometry on the model and the model on the root; without them
 * the scale of 3 would not reach the cube.
 */
const fbx = `; FBX 7.4.0 project file
FBXHeaderExtension:  {
\tFBXHeaderVersion: 1003
\tFBXVersion: 7400
}
Objects:  {
\tGeometry: 1, "Geometry::", "Mesh" {
\t\tVertices: ${list(CORNERS.flat())}
\t\tPolygonVertexIndex: ${list(SIDES.flatMap((side) => side.map((corner, i) => (i === 3 ? -corner - 1 : corner))))}
\t\tGeometryVersion: 124
\t}
\tModel: 2, "Model::Cube", "Mesh" {
\t\tVersion: 232
\t\tProperties70:  {
\t\t\tP: "Lcl Scaling", "Lcl Scaling", "", "A",3,3,3
\t\t}
\t}
}
Connections:  {
\tC: "OO",2,0
\tC: "OO",1,2
}
`

export const CUBE_FILES = { 'Würfel.obj': obj, 'Würfel.glb': glb(), 'Würfel.fbx': fbx }
