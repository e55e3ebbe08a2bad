/*
 * Draws a scene of flat pictures and models with WebGL2 in up to three passes. Changed pictures
 * are sent to the card first, layers that can't show are dropped and the rest are sorted by depth.
 * A shadow pass then fills a depth map and answers the matrix that later drawing needs to read it.
 * With a mirroring or refracting layer the scene goes into a G-buffer and a screen pass adds the
 * reflections; otherwise, or when that buffer can't be made, the layers go straight to the canvas.
 * Textures and geometries are kept between scenes and stamped with a turn number, by which old
 * ones are dropped at the end.
 */
import { getOrMake } from '@/common/basics'
import {
  endsOf,
  IDENTITY,
  lookAt,
  type Mat4,
  type MeshData,
  multiplyMat4,
  normalMatrixOf,
  type Scene3D,
  type SpaceLayer,
  transformVec3,
  type Vec3,
} from '@/common/space'
import { buildProgram, createTexture, type Geometry, type Program } from '@/ui/render/gpu'
import {
  createGBuffer,
  createShadowMap,
  deleteGBuffer,
  type GBuffer,
  SHADOW_MAP_SIZE,
  SQUARE,
  uploadMesh,
} from './buffers'
import {
  GBUFFER_FRAGMENT,
  LAYER_FRAGMENT,
  LAYER_VERTEX,
  MOST_LIGHTS,
  REFLECTION_FRAGMENT,
  SCREEN_VERTEX,
  SHADOW_FRAGMENT,
} from './shaders'

/**
 * A picture without a version is sent again for every scene, which suits sources whose pixels keep
 * changing.
 */
export interface LayerPicture {
  source: TexImageSource
  /** The same text for the same pixels: they are then sent only once. */
  version?: string
}

/**
 * lightAt in the shaders compares these numbers, so both places must change together.
 */
const LIGHT_CODES = { point: 0, spot: 1, ambient: 2, parallel: 3 } as const
const AMBIENT = 0.3
const OPAQUE = 0.999
/**
 * An entry last used in turn 10 survives turns 11 to 18 and is dropped at the end of turn 19.
 */
const KEPT_TURNS = 8

const isMirror = ({ material }: SpaceLayer) => material.reflectivity > 0 || material.refractionIndex !== 1

/** Corners of everything that a layer may cover. */
function cornersOf({ meshes, modelMatrix }: SpaceLayer): Vec3[] {
  // A picture is drawn on SQUARE, so its corners lie half a unit from the middle, at z 0.
  if (!meshes)
    return [-0.5, 0.5].flatMap((x) => [-0.5, 0.5].map((y) => transformVec3(modelMatrix, [x, y, 0])))
  // Mixes the x, y and z of the ends in every combination: two ends give the eight corners of a
  // box. That is far fewer points than the model has, and still encloses it.
  const ends = endsOf(meshes)
  return ends.flatMap(([x]) =>
    ends.flatMap(([, y]) => ends.map(([, , z]) => transformVec3(modelMatrix, [x, y, z]))),
  )
}

/** What the first lamp sees of the scene. */
function shadowMatrixOf({ layers, lights }: Scene3D): Mat4 | null {
  // Ambient light has no direction, so it can't throw a shadow.
  const light = lights.find(({ type }) => type !== 'ambient')
  if (!light) return null
  // Layers that only receive shadows count too, or parts of them would lie outside the map, where
  // the shader takes them as lit.
  const corners = layers
    .filter(({ material }) => material.castsShadows || material.receivesShadows)
    .flatMap(cornersOf)
  // The mean below would divide by zero.
  if (corners.length === 0) return null
  const middle = [0, 1, 2].map(
    (axis) => corners.reduce((sum, corner) => sum + corner[axis]!, 0) / corners.length,
  ) as unknown as Vec3
  // The radius falls back to 1 when all corners coincide, as the projection divides by it.
  const radius =
    Math.max(...corners.map((corner) => Math.hypot(...corner.map((v, i) => v - middle[i]!)))) || 1
  // The position of a parallel light is already a direction; for other lamps the direction runs
  // from the middle of the scene to the lamp.
  const way = light.position.map((v, i) => (light.type === 'parallel' ? v : v - middle[i]!))
  const length = Math.hypot(...way) || 1
  // The eye stands two radii from the middle, however far away the lamp really is. The sphere
  // around the corners then always fits the projection.
  const from = middle.map((v, i) => v + (way[i]! / length) * radius * 2) as unknown as Vec3
  // Everything between one and three radii away.
  // biome-ignore format: columns of a matrix
  const projection = [
    1 / radius, 0, 0, 0,
    0, 1 / radius, 0, 0,
    0, 0, -1 / radius, 0,
    0, 0, -2, 1,
  ]
  // A point at distance d from the eye gets the depth d / radius - 2. With a radius of 100,
  // distances of 100, 200 and 300 become -1, 0 and 1, which is just the range that the card keeps.
  return multiplyMat4(projection, lookAt(from, middle))
}

/** Draws pictures and models in one room: they cut each other, throw shadows and mirror themselves. */
export class SceneRenderer {
  private readonly gl: WebGL2RenderingContext
  private readonly layerProgram: Program
  private readonly square: Geometry
  private readonly noPicture: WebGLTexture
  /** Made before any pass, as making it ends the one that is being drawn. */
  private readonly shadowMap: ReturnType<typeof createShadowMap>
  /**
   * The programs for mirrors and shadows are built by the first scene that needs them.
   */
  private gBufferProgram: Program | null = null
  private ssrProgram: Program | null = null
  private shadowProgram: Program | null = null
  /**
   * Null until a scene has a mirror, and again after a failed attempt; the next scene with a
   * mirror then tries anew.
   */
  private gBuffer: GBuffer | null = null
  /** By the model itself: two models may have equally many corners. */
  private readonly meshes = new Map<MeshData, { geometry: Geometry; lastUse: number }>()
  private readonly pictures = new Map<string, { texture: WebGLTexture; version?: string; lastUse: number }>()
  /**
   * Number of the scene being drawn. It rises only at the end of forgetUnused, so everything used
   * in one scene carries the same stamp.
   */
  private turn = 0

  constructor(readonly canvas: HTMLCanvasElement | OffscreenCanvas) {
    const gl = canvas.getContext('webgl2', {
      alpha: true,
      antialias: true,
      depth: true,
      premultipliedAlpha: true,
      preserveDrawingBuffer: true,
    }) as WebGL2RenderingContext | null
    if (!gl) throw new Error('WebGL2 not supported')
    this.gl = gl
    // Fits the blending in drawLayers and the clamping in the surface shader, which both expect
    // colours already multiplied by alpha.
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true)
    this.layerProgram = buildProgram(gl, LAYER_VERTEX, LAYER_FRAGMENT)
    this.square = uploadMesh(gl, SQUARE)
    this.shadowMap = createShadowMap(gl)
    // One clear pixel, bound for layers that show a plain colour, so that the sampler always has a
    // texture.
    this.noPicture = gl.createTexture()
    gl.bindTexture(gl.TEXTURE_2D, this.noPicture)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, 1, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
  }

  get isLost() {
    return this.gl.isContextLost()
  }

  /** Draws the scene on the canvas. A layer without meshes shows the picture of its id, and is left out without one. */
  renderScene(scene: Scene3D, pictures: ReadonlyMap<string, LayerPicture>, width: number, height: number) {
    const { gl, canvas } = this
    // Setting the size clears a canvas and makes its buffers anew, even if the value stays the
    // same.
    if (canvas.width !== width) canvas.width = width
    if (canvas.height !== height) canvas.height = height
    const textures = this.upload(pictures)
    // Element 14 of the matrix is the z of the layer's origin. Sorting is stable, so layers of
    // equal z keep the order of the scene, and the LEQUAL test then lets the later one lie over
    // the earlier.
    const layers = scene.layers
      .filter(({ id, meshes, opacity }) => opacity > 0 && (meshes || textures.has(id)))
      // The farthest first, so that soft edges lie over what is behind them.
      .toSorted((a, b) => a.modelMatrix[14]! - b.modelMatrix[14]!)
    const drawn = { ...scene, layers }
    // Has to come before the other passes, as they read the map. It leaves its own framebuffer and
    // viewport set, which is why both are set again afterwards.
    const shadowMatrix = this.renderShadowPass(drawn, textures)
    if (layers.some(isMirror) && this.renderRayTraced(drawn, textures, shadowMatrix))
      return this.forgetUnused()
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    gl.viewport(0, 0, width, height)
    gl.clearColor(0, 0, 0, 0)
    gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT)
    this.drawLayers(this.layerProgram, drawn, textures, shadowMatrix)
    this.forgetUnused()
  }

  private upload(pictures: ReadonlyMap<string, LayerPicture>): Map<string, WebGLTexture> {
    const { gl } = this
    const textures = new Map<string, WebGLTexture>()
    for (const [id, { source, version }] of pictures) {
      const known = getOrMake(this.pictures, id, () => ({ texture: createTexture(gl), lastUse: this.turn }))
      known.lastUse = this.turn
      textures.set(id, known.texture)
      // Two missing versions are equal as well, so the first check is needed to send such pictures
      // at all.
      if (version !== undefined && version === known.version) continue
      gl.bindTexture(gl.TEXTURE_2D, known.texture)
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, source)
      // This filter reads the smaller levels, so they have to be made again after each upload.
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR)
      gl.generateMipmap(gl.TEXTURE_2D)
      // Noted only after the upload: if that throws, the next scene sends the picture again.
      known.version = version
    }
    return textures
  }

  /**
   * The key is the mesh object, so numbers changed inside a known mesh don't reach the card; a new
   * object does.
   */
  private geometryOf(mesh: MeshData): Geometry {
    const upload = () => ({ geometry: uploadMesh(this.gl, mesh), lastUse: this.turn })
    const known = getOrMake(this.meshes, mesh, upload)
    known.lastUse = this.turn
    return known.geometry
  }

  /** What no scene shows any more needs no memory on the card. Several scenes may take turns. */
  private forgetUnused() {
    const isOld = ({ lastUse }: { lastUse: number }) => lastUse < this.turn - KEPT_TURNS
    for (const [mesh, entry] of this.meshes)
      if (isOld(entry)) {
        entry.geometry.dispose()
        this.meshes.delete(mesh)
      }
    for (const [id, entry] of this.pictures)
      if (isOld(entry)) {
        this.gl.deleteTexture(entry.texture)
        this.pictures.delete(id)
      }
    this.turn++
  }

  /**
   * Serves both the canvas and the G-buffer. It sets the same uniforms for either program and
   * relies on names that a program lacks being ignored.
   */
  private drawLayers(
    program: Program,
    { layers, camera, lights }: Scene3D,
    textures: ReadonlyMap<string, WebGLTexture>,
    shadowMatrix: Mat4 | null,
  ) {
    const { gl } = this
    program.activate()
    program.mat4('u_viewMatrix', camera.viewMatrix)
    program.mat4('u_viewTurn', camera.viewMatrix)
    program.mat4('u_projMatrix', camera.projMatrix)
    // Without shadows the identity only fills the uniform, as u_hasShadows keeps the shader from
    // using the result.
    program.mat4('u_shadowMatrix', shadowMatrix ?? IDENTITY)
    program.vec3('u_cameraPos', camera.position)
    program.float('u_ambient', AMBIENT)
    // The arrays in the shader have a fixed length: of six lights the first four count.
    program.int('u_numLights', Math.min(MOST_LIGHTS, lights.length))
    for (const [i, light] of lights.slice(0, MOST_LIGHTS).entries()) {
      program.vec3(`u_lightPositions[${i}]`, light.position)
      program.vec3(`u_lightColors[${i}]`, light.color)
      program.float(`u_lightIntensities[${i}]`, light.intensity)
      program.float(`u_lightUnits[${i}]`, light.unit)
      program.int(`u_lightTypes[${i}]`, LIGHT_CODES[light.type])
    }
    program.int('u_hasShadows', shadowMatrix !== null)
    // Two kinds of samplers must never read from one unit.
    program.texture('u_shadowMap', 1, this.shadowMap.texture)
    gl.enable(gl.DEPTH_TEST)
    gl.depthFunc(gl.LEQUAL)
    gl.enable(gl.BLEND)
    gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA)
    // Only the opacity of the layer decides. Pictures with soft edges are among the opaque ones,
    // so blending stays on for them too and they need the sorted order.
    const opaque = layers.filter(({ opacity }) => opacity >= OPAQUE)
    const translucent = layers.filter(({ opacity }) => opacity < OPAQUE)
    for (const layer of opaque) this.drawLayer(program, layer, textures)
    // Translucent layers are still hidden by what is in front, but must not hide each other.
    gl.depthMask(false)
    for (const layer of translucent) {
      // Of a translucent model only the side that faces the viewer shows.
      if (layer.meshes) gl.depthMask(true)
      this.drawLayer(program, layer, textures)
      gl.depthMask(false)
    }
    // Clearing the depth obeys this mask, so leaving it off would carry old depths into the next
    // scene.
    gl.depthMask(true)
    gl.disable(gl.BLEND)
    gl.disable(gl.DEPTH_TEST)
  }

  private drawLayer(program: Program, layer: SpaceLayer, textures: ReadonlyMap<string, WebGLTexture>) {
    const { gl } = this
    const { id, meshes, modelMatrix, opacity, material, color = [1, 1, 1] } = layer
    // Models may have a picture as well: it is found by the layer's id and laid on by their
    // texture coordinates.
    const texture = textures.get(id)
    program.mat4('u_modelMatrix', modelMatrix)
    program.mat3('u_normalMatrix', normalMatrixOf(modelMatrix))
    program.texture('u_texture', 0, texture ?? this.noPicture)
    program.int('u_hasPicture', texture !== undefined)
    program.vec3('u_color', color)
    program.float('u_opacity', opacity)
    program.int('u_takesLight', material.takesLight)
    program.int('u_receivesShadows', material.receivesShadows)
    program.float('u_specular', material.specular)
    program.float('u_shininess', material.shininess)
    program.float('u_reflectivity', material.reflectivity)
    program.float('u_roughness', material.roughness)
    program.float('u_refractionIndex', material.refractionIndex)
    // The square is used only when meshes are missing; an empty list draws nothing.
    for (const { vao, count } of meshes?.map((mesh) => this.geometryOf(mesh)) ?? [this.square]) {
      gl.bindVertexArray(vao)
      gl.drawElements(gl.TRIANGLES, count, gl.UNSIGNED_INT, 0)
    }
    gl.bindVertexArray(null)
  }

  /** Answers what the lamp sees, or nothing when no shadow can fall. */
  private renderShadowPass(scene: Scene3D, textures: ReadonlyMap<string, WebGLTexture>): Mat4 | null {
    const casters = scene.layers.filter(({ material }) => material.castsShadows)
    const hasGround = scene.layers.some(({ material }) => material.receivesShadows)
    // Without both a caster and a receiver no shadow could show, so the pass is saved.
    const matrix = casters.length > 0 && hasGround ? shadowMatrixOf(scene) : null
    if (!matrix) return null
    const { gl } = this
    this.shadowProgram ??= buildProgram(gl, LAYER_VERTEX, SHADOW_FRAGMENT)
    const program = this.shadowProgram
    // Earlier drawing left the map bound to unit 1, and a texture must not be open for reading
    // while it is drawn into.
    gl.activeTexture(gl.TEXTURE1)
    gl.bindTexture(gl.TEXTURE_2D, null)
    gl.bindFramebuffer(gl.FRAMEBUFFER, this.shadowMap.fb)
    gl.viewport(0, 0, SHADOW_MAP_SIZE, SHADOW_MAP_SIZE)
    gl.enable(gl.DEPTH_TEST)
    gl.depthFunc(gl.LESS)
    gl.clear(gl.DEPTH_BUFFER_BIT)
    program.activate()
    // The matrix already contains the lamp's view, so the view itself stays neutral.
    program.mat4('u_viewMatrix', IDENTITY)
    program.mat4('u_projMatrix', matrix)
    for (const layer of casters) this.drawLayer(program, layer, textures)
    gl.disable(gl.DEPTH_TEST)
    return matrix
  }

  /** Answers whether the card could do it. */
  private renderRayTraced(
    scene: Scene3D,
    textures: ReadonlyMap<string, WebGLTexture>,
    shadowMatrix: Mat4 | null,
  ): boolean {
    const { gl, canvas } = this
    const { width, height } = canvas
    // Storage of the textures can't be resized, so a new canvas size needs a new buffer; the old
    // one is freed first.
    if (this.gBuffer?.width !== width || this.gBuffer.height !== height) {
      if (this.gBuffer) deleteGBuffer(gl, this.gBuffer)
      this.gBuffer = createGBuffer(gl, width, height)
    }
    if (!this.gBuffer) return false
    this.gBufferProgram ??= buildProgram(gl, LAYER_VERTEX, GBUFFER_FRAGMENT)
    this.ssrProgram ??= buildProgram(gl, SCREEN_VERTEX, REFLECTION_FRAGMENT)
    gl.bindFramebuffer(gl.FRAMEBUFFER, this.gBuffer.fb)
    gl.viewport(0, 0, width, height)
    // The reflection shader takes a depth of zero as an empty place.
    gl.clearColor(0, 0, 0, 0)
    gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT)
    // Blending is on here too. Normal, depth and material are written with alpha 1 and so replace
    // what was there, while the colours mix.
    this.drawLayers(this.gBufferProgram, scene, textures, shadowMatrix)

    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    gl.viewport(0, 0, width, height)
    const program = this.ssrProgram
    program.activate()
    // The position of a name is both its unit and its attachment, so the order must match the
    // outputs of GBUFFER_FRAGMENT.
    for (const [unit, name] of ['u_colorTex', 'u_normalTex', 'u_depthTex', 'u_materialTex'].entries())
      program.texture(name, unit, this.gBuffer.textures[unit]!)
    // Only rays from rough surfaces read smaller levels. Unit 0 holds the colours, so the levels
    // are made for them.
    if (scene.layers.some(({ material }) => material.roughness > 0)) {
      gl.activeTexture(gl.TEXTURE0)
      gl.generateMipmap(gl.TEXTURE_2D)
    }
    program.mat4('u_projMatrix', scene.camera.projMatrix)
    program.float('u_reach', scene.camera.position[2] * 1.5)
    // Three corners without buffers, as SCREEN_VERTEX derives them from their numbers. Depth test
    // and blending are off since drawLayers ended, so the triangle replaces every pixel.
    gl.drawArrays(gl.TRIANGLES, 0, 3)
    // Frees the four textures from their units, as the next scene with a mirror draws into them.
    for (let unit = 0; unit < 4; unit++) {
      gl.activeTexture(gl.TEXTURE0 + unit)
      gl.bindTexture(gl.TEXTURE_2D, null)
    }
    return true
  }

  /**
   * Losing the context releases everything on the card at once; the renderer can't draw
   * afterwards.
   */
  dispose() {
    this.gl.getExtension('WEBGL_lose_context')?.loseContext()
  }
}
