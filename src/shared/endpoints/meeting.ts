import type { NoData } from '.'

export interface Endpoints {
  'POST /api/v3/lesson/meeting/join': { request: { video: boolean; audio: boolean } }
  'POST /api/v3/lesson/meeting/leave': NoData
  'POST /api/v3/lesson/meeting/tencent/end': NoData
}
