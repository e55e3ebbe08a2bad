/*
 * Builds the shared client through which OpenAI's REST API is asked.
 */
import { cloudService } from './service'

export const openai = cloudService({ service: 'openai', label: 'OpenAI', base: 'https://api.openai.com/v1' })
