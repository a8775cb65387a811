import { BrandEye } from "../kit/BrandEye.tsx";
import { CoreOrb } from "../kit/CoreOrb.tsx";
import "./SignInBrand.css";

export function SignInBrand() {
  return (
    <div className="sign-in-brand">
      <span className="lockup">
        <BrandEye width={46} />
        Korvan
      </span>
      <CoreOrb size={130} />
    </div>
  );
}
