/** When what happened in the latest talk, by the page's own clock. */
export interface Talk {
  pressed?: number;
  /** The floor is theirs, and the browser has been told to send the voice. */
  granted?: number;
  released?: number;
  /** A caller has learnt that the other side is there. */
  answered?: number;
  /** On the listener's page. */
  heard?: number;
}

declare global {
  interface Window {
    talk: Talk;
  }
}

/** Runs in a page before everything else: gives it a steady tone to say, and notes when it is pressed and what it hears. */
export function watchTalks(): void {
  window.talk = {};
  window.addEventListener('pointerdown', ({ timeStamp }) => (window.talk.pressed = timeStamp), true);

  // Not printed: each line would go to the debugger that drives this page, which no person's device has to wait for.
  console.debug = (...line) => {
    if (String(line[0]).includes('"transmit.start"')) window.talk.granted ??= performance.now();
  };

  window.XMLHttpRequest = class extends XMLHttpRequest {
    constructor() {
      super();
      this.addEventListener('load', () => {
        const isPoll = /\/calls\/.+\/state$/.test(this.responseURL);
        if (isPoll && this.responseText.includes('"status":"answered"'))
          window.talk.answered ??= performance.now();
      });
    }
  };

  const sounds = new AudioContext();
  navigator.mediaDevices.getUserMedia = async () => {
    const [voice, microphone] = [new OscillatorNode(sounds), new MediaStreamAudioDestinationNode(sounds)];
    voice.connect(microphone);
    voice.start();
    return microphone.stream;
  };

  const listenTo = (track: MediaStreamTrack) => {
    const ear = new AnalyserNode(sounds, { fftSize: 256 });
    const samples = new Float32Array(ear.fftSize);
    new MediaStreamAudioSourceNode(sounds, { mediaStream: new MediaStream([track]) }).connect(ear);
    setInterval(() => {
      ear.getFloatTimeDomainData(samples);
      if (samples.some((sample) => Math.abs(sample) > 0.01)) window.talk.heard ??= performance.now();
    }, 4);
  };
  const { RTCPeerConnection: Connection } = window;
  window.RTCPeerConnection = class extends Connection {
    constructor(configuration?: RTCConfiguration) {
      super(configuration);
      this.addEventListener('track', ({ track }) => listenTo(track));
    }
  };
}
