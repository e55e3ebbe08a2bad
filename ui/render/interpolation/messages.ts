/**
 * What page and worker send each other: two gray pictures of one size go out, and their flow comes
 * back under the same requestId.
 */
export interface FlowRequest {
  type: 'computeFlow'
  requestId: number
  /** Brightness, row by row. */
  frameA: Uint8Array<ArrayBuffer>
  frameB: Uint8Array<ArrayBuffer>
  width: number
  height: number
}

export interface FlowAnswer {
  type: 'flowResult'
  requestId: number
  /**
   * x and y alternate, so there are 2 * width * height values.
   */
  flow: Float32Array
  width: number
  height: number
}
