/** A process that holds memory of the graphics card. */
export interface GpuTenant {
  pid: number
  /** In MiB. */
  usedMb: number
  name: string
  cmd?: string | null
}

/** A model that did not get the card to itself. */
export interface GpuFitWarning {
  model: string
  problem: string
  rows: GpuTenant[]
  /** Those in the model's way. */
  blockers?: GpuTenant[]
}
