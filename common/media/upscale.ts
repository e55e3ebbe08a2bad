/** What is enlarged: which stretch of which file; sizes as "w:h". */
export interface UpscaleJob {
  src: string
  start: number
  end: number
  crop: string | null
  in_size: string
  passes: string[]
  fps: number | null
  faces?: boolean
}
