/** Triangles as a clip keeps them: plain lists, which travel with the saved project. */
export interface ModelMesh {
  vertices: number[]
  normals: number[]
  uvs: number[]
  indices: number[]
  vertexCount: number
  indexCount: number
  boundingBox: { min: number[]; max: number[] }
}

export interface ModelData {
  meshes: ModelMesh[]
  name: string
  /** Why the meshes are only a stand-in. */
  notice?: string
}
