/** When what happened in the latest talk, by the page's own clock. */
export interface Talk {
  pressed?: number;
  /** The floor is theirs, and the browser is told to send the voice. */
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
    /** Before each talk whose first sound is timed. */
    listenAnew(): Promise<void>;
  }
}

/** Runs in a page before everything else: gives it a steady tone to say, and notes when it is pressed and what it hears. */
export function watchTalks(): void {
  window.talk = {};
  window.addEventListener('pointerdown', ({ timeStamp }) => (window.talk.pressed = timeStamp), true);

  // Not printed: each line would go to the debugger that drives this page, which no person's device has to wait for.
  console.debug = () => {};

  const { replaceTrack } = RTCRtpSender.prototype;
  RTCRtpSender.prototype.replaceTrack = function (track) {
    if (track) window.talk.granted ??= performance.now();
    return replaceTrack.call(this, track);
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

  // On the audio's own thread: the page's may be busy when the sound comes.
  const ear = `registerProcessor('ear', class extends AudioWorkletProcessor {
    process([[samples]]) {
      if (samples?.some((sample) => Math.abs(sample) > 0.01)) {
        const isInTheMiddle = currentTime - this.last < 0.5;
        this.last = currentTime;
        if (!isInTheMiddle) this.port.postMessage(Date.now());
      }
      return true;
    }
  })`;
  const ears = sounds.audioWorklet.addModule(
    URL.createObjectURL(new Blob([ear], { type: 'text/javascript' })),
  );
  const voices = new Map<MediaStreamTrack, MediaStreamAudioSourceNode>();
  // After the page's audio was held up for a moment, a source gives all that follows too late. So each talk has its own.
  const listenTo = async (track: MediaStreamTrack) => {
    await ears;
    voices.get(track)?.disconnect();
    const ear = new AudioWorkletNode(sounds, 'ear');
    ear.port.onmessage = ({ data }) => {
      window.talk.heard ??= performance.now() - (Date.now() - data);
    };
    const source = new MediaStreamAudioSourceNode(sounds, { mediaStream: new MediaStream([track]) });
    source.connect(ear);
    voices.set(track, source);
  };
  window.listenAnew = async () => {
    await Promise.all([...voices.keys()].filter(({ readyState }) => readyState === 'live').map(listenTo));
    window.talk = {};
  };
  const { RTCPeerConnection: Connection } = window;
  window.RTCPeerConnection = class extends Connection {
    constructor(configuration?: RTCConfiguration) {
      super(configuration);
      this.addEventListener('track', ({ track }) => listenTo(track));
    }
  };
}
