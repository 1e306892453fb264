import type { Chance } from './chance'

/** The port of the meetings' video server, over which no media go. */
export const meetingPort = ({ uuid }: Chance) => ({
  iceCandidates: [],
  dtlsParameters: { role: 'auto', fingerprints: [] },
  createTransport: () => ({
    ...{ id: uuid(), iceParameters: {}, loss: 0, isConnected: true, consumers: new Map() },
    ...{ connect() {}, restartIce: () => ({}), close() {}, sendRtcp() {} },
    ...{ addProducer() {}, removeProducer() {}, sendRtp: () => Buffer.alloc(0), resend() {} },
  }),
  close() {},
})
