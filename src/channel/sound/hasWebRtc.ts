/** Without it, a browser sends and plays no voice: a managed one may have it switched off, also from one day to the next. */
export const hasWebRtc = (): boolean => globalThis.RTCPeerConnection !== undefined;
