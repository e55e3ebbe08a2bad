const DEFAULT_MODEL = 'qwen3-vl:2b'
const DEFAULT_DEEP_MODEL = 'gemma4:12b'
const DEFAULT_LOOK_MODEL = 'qwen3-vl:8b'

/** Read at every call: the start of a device changes them. */
export function config() {
  const { OLLAMA_BASE_URL, VISION_MODEL, VISION_DEEP_MODEL, LOOK_MODEL, VISION_NUM_GPU } = process.env
  return {
    base: OLLAMA_BASE_URL?.trim().replace(/\/+$/, '') || 'http://localhost:11434',
    model: VISION_MODEL?.trim() || DEFAULT_MODEL,
    deepModel: VISION_DEEP_MODEL?.trim() || DEFAULT_DEEP_MODEL,
    /** Chooses among what searches find. */
    lookModel: LOOK_MODEL?.trim() || DEFAULT_LOOK_MODEL,
    /** Layers on the graphics card; none leaves it to the pictures that are being made. */
    numGpu: Number(VISION_NUM_GPU) || 0,
  }
}

/** The model that the settings name for a task; a model's own name stands for itself. */
export function modelNamed(model: string): string {
  const { lookModel, deepModel } = config()
  return { look: lookModel, text: deepModel }[model] ?? model
}
