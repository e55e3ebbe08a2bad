/*
 * Builds the shared Runway client, which sends a fixed API version header.
 */
import { cloudService } from './service'

export const runway = cloudService({
  service: 'runway',
  label: 'Runway',
  base: 'https://api.dev.runwayml.com/v1',
  headers: { 'X-Runway-Version': '2024-11-06' },
})
