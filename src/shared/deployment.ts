/**
 * Everything that belongs to an installation of the service and not to the client: hosts, accounts,
 * addresses of crash reports. A packager changes this file and nothing else. An empty string means
 * unset: the feature is disabled and sends nothing. docs/packing.md tells how to pack a client.
 */
export const deployment = {
  /** Which client is built. The prepackaged one is for classroom computers that teachers share. */
  variant: 'standard' as 'standard' | 'nimbo' | 'board' | 'prepackaged',
  /** Puts the test server in the main edition's place. */
  usesTestServer: false as boolean,
  /** Web host of each edition, by the edition's index. */
  editionHosts: {
    0: 'www.lumora.example',
    4: 'pellow.lumora.example',
    5: 'dravik.lumora.example',
    6: 'ostrand.lumora.example',
  },
  /** The staging server. A client recognises it but offers it only if it is built for it. */
  testHost: 'zephra.lumora.example',
  /** QR codes of the service accounts in which teachers verify who they are, by the edition's index. */
  serviceAccounts: {
    0: 'https://www.lumora.example/qr/service-account.png',
    4: 'https://pellow.lumora.example/qr/service-account.png',
    5: 'https://dravik.lumora.example/qr/service-account.png',
    6: 'https://ostrand.lumora.example/qr/service-account.png',
  },
  /** QR codes with which teachers link a Tencent Meeting account, by the server's host. */
  meetingBindCodes: {
    'www.lumora.example': 'https://www.lumora.example/qr/meeting-bind.png',
    'pellow.lumora.example': 'https://pellow.lumora.example/qr/meeting-bind.png',
    'dravik.lumora.example': 'https://dravik.lumora.example/qr/meeting-bind.png',
    'ostrand.lumora.example': 'https://ostrand.lumora.example/qr/meeting-bind.png',
    'pre.lumora.example': 'https://pre.lumora.example/qr/meeting-bind.png',
    'zephra.lumora.example': 'https://zephra.lumora.example/qr/meeting-bind.png',
  },
  /** QR codes with which teachers bind a phone number, by the edition's index. */
  phoneBindCodes: {
    0: 'https://www.lumora.example/qr/phone-bind.png',
    4: 'https://pellow.lumora.example/qr/phone-bind.png',
    5: 'https://dravik.lumora.example/qr/phone-bind.png',
    6: 'https://ostrand.lumora.example/qr/phone-bind.png',
    15: 'https://www.lumora.example/qr/phone-bind-15.png',
    16: 'https://www.lumora.example/qr/phone-bind-16.png',
    17: 'https://www.lumora.example/qr/phone-bind-17.png',
  },
  /** Service pages and pictures that need a Referer come from here. */
  webSite: 'https://www.lumora.example/',
  shortLinkHost: 'https://s.lumora.example/',
  /** What follows the host in a short link, by platform id. */
  shortLinkPaths: { 0: '', 4: 'p/', 5: 'd/', 6: 'o/', 7: 'z/', 14: 'tw/', 15: 'lb/', 16: 'lc/', 17: 'n/' },
  objectStorage: {
    upload: 'https://upload.lumora.example/',
    public: 'https://files.lumora.example/',
    /** For uploads with temporary credentials. The bucket's name goes before the endpoint's host. */
    oss: { region: 'oss-cn-beijing', endpoint: 'https://oss-cn-beijing.lumora.example' },
    /** For slide pictures, after the host that the service names: two of one region, then one of another. */
    slideUploadHosts: ['upload.lumora.example', 'upload-2.lumora.example', 'upload-south.lumora.example'],
    /** Prefixes in older decks, each with what replaces it. */
    legacyHosts: {
      'http://files.lumora.example/': 'https://files.lumora.example/',
      'http://old-files.lumora.example/': 'https://files.lumora.example/',
    },
  },
  /** Pictures of older exercises name the first domain, and are now under the second. */
  exercisePictures: { legacyDomain: 'pictures.lumora.example', domain: 'files.lumora.example' },
  /** The placeholder for a page that is not rendered yet. */
  slidePlaceholder: 'https://files.lumora.example/slides/placeholder.png',
  /** What the speaker test of the device settings plays. */
  speakerTestSound: 'https://files.lumora.example/o_1ffmnj46i4v6r7o1ns51elf13ku9.mp3',
  /** The fonts of the bullets in decks, without the files' extensions. */
  symbolFonts: {
    symbol: 'https://files.lumora.example/fonts/symbols',
    wingdings: 'https://files.lumora.example/fonts/bullets',
  },
  logos: {
    /** Above the request to link a Tencent Meeting account. */
    meetingBinding: 'https://files.lumora.example/logos/meeting-binding.png',
    tencentMeeting: 'https://files.lumora.example/logos/tencent-meeting.png',
    colour: 'https://files.lumora.example/logo.png',
    white: 'https://files.lumora.example/logo-white.png',
    gray: 'https://files.lumora.example/logo-gray.png',
  },
  support: {
    phone: '400-555-0100',
    mail: 'support@lumora.example',
    /** QR code of the customer service's WeChat account. */
    wechatCode: 'https://www.lumora.example/qr/customer-service.png',
  },
  helpCentre: 'https://www.lumora.example/help',
  downloads: {
    client: 'https://www.lumora.example/download',
    /** The download page of the browser that meetings need. */
    browser: 'https://browser.example/',
  },
  /** Where the pictures of the director's built-in template are. */
  directorPictureHosts: { files: 'https://files.lumora.example', layouts: 'https://files.lumora.example' },
  livePictures: {
    background1: 'https://files.lumora.example/live/background-1.jpg',
    background2: 'https://files.lumora.example/live/background-2.jpg',
    nothingOn: 'https://files.lumora.example/live/nothing-on.jpg',
    onlyMicrophone: 'https://files.lumora.example/live/only-microphone.jpg',
  },
  /** The user agreement ("user_protocol") and the privacy policy ("secret_url"), by their key. */
  agreements: 'https://www.lumora.example/mobile-app/private-url?platform=lmr&key=',
  /** A public third-party site, used to test internet connectivity. */
  networkProbe: 'https://internet.lumora.example/',
  /**
   * The hosted CAPTCHA. Our pages run no remote code, so `page` runs the vendor's script: embedded with
   * `aid` and `lang`, it posts { from: "captcha", op: "ready" } once the script is there and
   * { from: "captcha", op: "result", data } with the script's result.
   */
  captcha: {
    page: 'https://captcha.lumora.example/captcha/',
    appId: '2000000001',
  },
  crashReports: {
    dsn: '',
    minidumps: '',
  },
  updates: {
    feed: 'https://updates.lumora.example/',
    part: 'https://updates.lumora.example/part/',
  },
  /** The embedded players of the video sites that a slide can link to. */
  videoSites: {
    youku: 'https://player.youku.com',
    tudou: 'https://www.tudou.com',
    tencent: 'https://v.qq.com',
    iqiyi: 'https://m.iqiyi.com',
    youtube: 'https://www.youtube.com',
    bilibili: 'https://player.bilibili.com',
  },
  /** The domains by which the sites' play pages are recognised. */
  videoPages: {
    youku: 'youku.com',
    tencent: 'qq.com',
    tencentVideo: 'v.qq.com',
    iqiyi: 'iqiyi.com',
    bilibili: 'bilibili.com',
    youtube: 'youtube.com',
    youtubeShort: 'youtu.be',
  },
  /** Tells the pages of a Bilibili video. */
  bilibiliApi: 'https://api.bilibili.com',
  /** What the classrooms have: digital pens, answer devices with their base station, an outside streaming tool. */
  featureFlags: {
    digitalPen: false,
    vote: false,
    externalLive: false,
    /** Class opening offers to teach clones of the classroom together with it. */
    selectCloneClassroom: false,
  },
  /** The modules that drive the devices, native or JavaScript, by path from the program's folder. Windows only. */
  deviceModules: { penSdk: '', clickerTool: '' },
  /** The dot-matrix address of the printed answer card, from whoever supplies the pens. Unset: the answers on it tell. */
  answerCardPage: '' as string,
  /** The two slides of a free exercise with pens. */
  freeExercisePictures: {
    cover: 'https://www.lumora.example/free-exercise/cover.svg',
    answerSheet: 'https://www.lumora.example/free-exercise/sheet.svg',
  },
  /** The ffmpeg that the packager supplies, by its path from the program's folder: "../ffmpeg". Unset: the system's. */
  ffmpegPath: '',
  /** Where the add-in keeps its copies of presentations, inside the user's application data. */
  addinFolder: 'Lumora Add-in',
  /**
   * The meeting's own video server. This file is compiled into the pages, so it only names the environment
   * variable from which the main process reads the token key. Without a key nobody can join.
   */
  sfu: { host: 'sfu.lumora.example', tokenKeyVariable: 'LUMORA_SFU_TOKEN_KEY' },
  /** Reads the lecture companion's replies aloud. */
  speechSynthesisHost: 'speech-synthesis.lumora.example',
  /** For a member of a meeting who has no picture. */
  defaultAvatar: 'https://www.lumora.example/default-avatar.svg',
  wpsDocumentHost: 'docs.lumora.example',
  /** The host has the pages of the invitations. A link of the scheme starts the meeting's program. */
  tencentMeeting: { host: 'meeting.tencent.com', scheme: 'wemeet:' },
  liveEngineAppId: '1000000001',
  /** For a live whose parameters bring no token. Our own engine needs none. */
  liveEngineAppToken: '',
  /** What the dialog for an outside streaming tool offers at first. */
  outsidePushUrls: { varizada: '', baidu: '' },
  appId: 'example.lumora.desktop',
  /** Who builds and signs the installers. */
  maker: {
    name: 'Lumora',
    copyright: 'Copyright © Lumora',
    /** The name in a certificate of Windows' store, where one on a hardware token is found. Unset: it is a file. */
    certificateSubject: '' as string,
    /** Of the certificate's issuer. Installers for Windows can't be signed without them. The second one speaks RFC 3161. */
    timestampServers: ['http://timestamp.lumora.example', 'http://rfc3161.lumora.example'],
  },
} as const
