/** Turning biometric unlock on, with the toast that the set-up and the Security panel both show. */
import { enrolBio } from './biometrics';

interface Enrolment {
  enrolled: boolean;
  message: string;
}

/** @param cancelled the message for a prompt that the user dismissed */
export async function tryEnrol(cancelled: string): Promise<Enrolment> {
  try {
    const mode = await enrolBio();
    return {
      enrolled: true,
      message: mode === 'prf' ? 'Biometric unlock on' : 'Biometric unlock on (key kept on this device)',
    };
  } catch (failure) {
    const { name, message } = failure as Error;
    return {
      enrolled: false,
      message: name === 'NotAllowedError' ? cancelled : `Could not set up: ${message}`,
    };
  }
}
