const DEFAULT_MODEL = 'qwen3-vl:2b'
const DEFAULT_DEEP_MODEL = 'gemma4:12b'

/** Read at every call: the start of a device changes them. */
export function config() {
  const { OLLAMA_BASE_URL, VISION_MODEL, VISION_DEEP_MODEL, VISION_NUM_GPU } = process.env
  return {
    base: OLLAMA_BASE_URL?.trim().replace(/\/+$/, '') || 'http://localhost:11434',
    model: VISION_MODEL?.trim() || DEFAULT_MODEL,
    deepModel: VISION_DEEP_MODEL?.trim() || DEFAULT_DEEP_MODEL,
    /** Layers on the graphics card; none leaves it to the pictures that are being made. */
    numGpu: Number(VISION_NUM_GPU) || 0,
  }
}
