/** Where people read about the services and get their keys. */
export const SITES = {
  pexels: 'https://www.pexels.com',
  pexelsKey: 'https://www.pexels.com/api/',
  pixabay: 'https://pixabay.com',
  freesound: 'https://freesound.org',
  freesoundKey: 'https://freesound.org/apiv2/apply/',
  jamendo: 'https://www.jamendo.com',
  jamendoKey: 'https://devportal.jamendo.com',
} as const
