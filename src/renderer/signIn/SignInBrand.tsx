import { BrandEye } from "../kit/BrandEye.tsx";
import { CoreCanvas } from "../kit/CoreCanvas.tsx";
import "./SignInBrand.css";

export function SignInBrand() {
  return (
    <div className="sign-in-brand">
      <span className="lockup">
        <BrandEye width={46} />
        Korvan
      </span>
      <CoreCanvas size={190} scale={0.8} intensity={0.95} style={{ width: 130, height: 130 }} />
    </div>
  );
}
