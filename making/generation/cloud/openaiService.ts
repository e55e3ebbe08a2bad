import { cloudService } from './service'

export const openai = cloudService({
  service: 'openai',
  label: 'OpenAI',
  base: 'https://api.openai.com/v1',
  noKey: 'Configure your OpenAI API key in Settings',
})
