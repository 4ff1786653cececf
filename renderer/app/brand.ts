import bird from '../../resources/bird.png?inline';
import logo from '../../resources/logo.png?inline';

/** The product's logo and its bird mark: 128 × 128 pixels, as data URLs. */
export const tindralLogo: string = logo;
export const tindralBird: string = bird;
