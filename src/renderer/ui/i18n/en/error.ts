/** The live engine's errors, by the engine's own names. */
export default {
  VARIZADA_ERROR_DEFAULT: 'Network Error. Please make sure the network is working and try again.',
  VARIZADA_INITERROR_TITLE: 'Failed to start live broadcast',
  VARIZADA_LIVINGERROR_TITLE: 'Live broadcast service encountered an exception',
  VARIZADA_NETWORK_TITLE: 'Failed to start live broadcast settings',
  VARIZADA_NETWORK_INFO: 'Please check your network and try again later.',
  VARIZADA_INITERROR_UPDATING: 'Updating now, please try again later.',
  VARIZADA_INITERROR_CREATEDATADIRFAILED:
    'Failed to create data directory. Contact Customer Service after several failures.',
  VARIZADA_INITERROR_INITCONFIGFAILED:
    'Initialization of configuration failed. Contact Customer Service after several failures.',
  VARIZADA_INITERROR_INITAUDIOFAILED:
    'The initialization of the audio device failed, please make sure the sound card driver is installed correctly or upgrade the sound card driver before trying.',
  VARIZADA_INITERROR_INITVIDEOFAILED:
    'Initialization of the video device failed, please upgrade the video card driver and try again.',
  VARIZADA_BUSINESSERROR_CLIENTINTERNALERROR:
    'Client Error. Contact Customer Service after several failures.',
  VARIZADA_LIVINGERROR_PUSHERROR: 'Network status is poor, please check and try again.',
  VARIZADA_LIVINGERROR_PREPAREERROR: 'Please try again. Contact Customer Service after several failures.',
}
